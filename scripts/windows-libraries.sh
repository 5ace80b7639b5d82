#!/usr/bin/env bash
# Makes the static Windows libraries that the programs link, from Debian's source packages, in
# build/windows-libraries. A library that is there is not made again. Arguments name single packages.
set -euo pipefail
top=$(cd "$(dirname "$0")/.." && pwd)
"$top/scripts/packages.sh" g++-mingw-w64-x86-64-posix libz-mingw-w64-dev make nasm perl xz-utils bzip2

prefix=$(realpath -m "$top/build/windows-libraries")
work=$prefix/work
host=x86_64-w64-mingw32
jobs=${JOBS:-$(nproc)}

# Two runs at once would delete each other's work. The second finds all done.
mkdir -p "$prefix"
exec {lock}>"$prefix/lock"
if ! flock --nonblock "$lock"; then
  echo "Another run is making the Windows libraries. This one waits for it."
  flock "$lock"
fi

export CC=$host-gcc-posix CXX=$host-g++-posix PKG_CONFIG_LIBDIR=$prefix/lib/pkgconfig

# Source lists of our own, made from the machine's: its set-up stays as it is, and no root is needed.
apt=(apt-get -qq -o Dir::Etc::SourceList=/dev/null -o Dir::Etc::SourceParts="$work/apt/sources"
  -o Dir::State::Lists="$work/apt/lists" -o Dir::Cache="$work/apt/cache" -o APT::Sandbox::User="$(id -un)")
listSources() {
  mkdir -p "$work"/apt/{sources,lists/partial,cache}
  for list in /etc/apt/sources.list /etc/apt/sources.list.d/*.{list,sources}; do
    grep -qs '^[^#]*/debian' "$list" || continue
    sed -E 's/^deb /deb-src /; s/^Types:.*/Types: deb-src/' "$list" >"$work/apt/sources/${list##*/}"
  done
  "${apt[@]}" update
}

# Leaves the unpacked package in the current folder.
fetch() {
  "${apt[@]}" source --download-only --tar-only "$1"
  tar -xf "$(ls "$1"_*.orig.tar.* | grep -v '\.asc$')" --strip-components=1
}

withCmake() {
  cmake -S . -B out -G Ninja --toolchain "$top/cmake/windows.cmake" -DCMAKE_BUILD_TYPE=Release \
    -DCMAKE_INSTALL_PREFIX="$prefix" -DCMAKE_INSTALL_LIBDIR:PATH=lib -DBUILD_SHARED_LIBS=OFF -DBUILD_TESTING=OFF "$@"
  cmake --build out -j "$jobs" --target install
}

withConfigure() {
  ./configure --host=$host --prefix="$prefix" --enable-static "$@"
  make -j "$jobs"
  make install
}

# Our programs bring their own main, and say themselves whether they have a console.
make_libsdl2() {
  withCmake -DSDL_SHARED=OFF -DSDL_STATIC=ON -DSDL_TEST=OFF
  sed -i -E 's/ (-Dmain=SDL_main|-lSDL2main|-lmingw32|-mwindows)//g' "$prefix/lib/pkgconfig/sdl2.pc"
}
make_libjpeg-turbo() { withCmake -DENABLE_SHARED=OFF; }
make_nlohmann-json3() { withCmake -DJSON_BuildTests=OFF; }
make_libogg() { withCmake -DINSTALL_DOCS=OFF; }
make_libvorbis() { withCmake; }

# FLAC and Opus guard their buffers with functions of a library that they do not name.
needsGuards() { sed -i 's/^Libs:.*/& -lssp/' "$prefix/lib/pkgconfig/$1.pc"; }
make_flac() {
  withCmake -DBUILD_CXXLIBS=OFF -DBUILD_PROGRAMS=OFF -DBUILD_EXAMPLES=OFF -DBUILD_DOCS=OFF -DINSTALL_MANPAGES=OFF
  sed -i 's/^Cflags:/& -DFLAC__NO_DLL/' "$prefix/lib/pkgconfig/flac.pc"
  needsGuards flac
}
make_opus() {
  withConfigure --disable-shared --disable-doc --disable-extra-programs LIBS=-lssp
  needsGuards opus
}
make_mpg123() { withConfigure --disable-shared --with-audio=dummy; }
make_x264() { withConfigure --cross-prefix=$host- --disable-cli --disable-opencl --bit-depth=8 --chroma-format=420; }

make_openssl() {
  CC=gcc-posix CXX=g++-posix ./Configure mingw64 --cross-compile-prefix=$host- --prefix="$prefix" --libdir=lib \
    no-shared no-module no-engine no-legacy no-tests
  make -j "$jobs" build_libs
  make install_dev
}

# Only what movies and streams need: the whole of it takes ten times as long.
make_ffmpeg() {
  ./configure --prefix="$prefix" --enable-cross-compile --target-os=mingw32 --arch=x86_64 --cross-prefix=$host- \
    --cc="$CC" --pkg-config=pkg-config --pkg-config-flags=--static --disable-debug --disable-autodetect \
    --disable-programs --disable-doc --disable-avdevice --disable-avfilter --disable-everything \
    --enable-w32threads --enable-schannel --enable-gpl --enable-libx264 \
    --enable-protocol=file,tcp,tls,rtmp,rtmps --enable-muxer=flv,mp4 --enable-encoder=libx264,aac \
    --enable-demuxer=smacker,bink,avi,mov,matroska --enable-parser=h264,aac \
    --enable-decoder=smacker,smackaud,bink,binkaudio_dct,binkaudio_rdft,msrle,h264,mpeg4,aac,pcm_u8,pcm_s16le
  make -j "$jobs" install
}

# Debian builds these headers into a library, and the programs link it under the same name on both systems.
make_libstb() {
  mkdir -p "$prefix"/{include/stb,lib/pkgconfig}
  cp stb_truetype.h stb_rect_pack.h "$prefix/include/stb"
  $CC -O2 -c -x c -DSTB_TRUETYPE_IMPLEMENTATION stb_truetype.h -o truetype.o
  $host-ar rcs "$prefix/lib/libstb.a" truetype.o
  printf '%s\n' 'Name: stb' 'Description: stb' 'Version: 0' "Cflags: -I$prefix/include/stb" \
    "Libs: -L$prefix/lib -lstb" >"$prefix/lib/pkgconfig/stb.pc"
}

[ $# -gt 0 ] || set -- libjpeg-turbo openssl nlohmann-json3 libsdl2 libstb opus mpg123 libogg libvorbis flac x264 ffmpeg
for package in "$@"; do
  [ -e "$prefix/$package.done" ] && continue
  [ -d "$work/apt" ] || listSources
  echo "making $package (log: $prefix/$package.log)"
  rm -rf "${work:?}/$package"
  mkdir -p "$work/$package"
  (cd "$work/$package"; fetch "$package"; "make_$package") >"$prefix/$package.log" 2>&1
  touch "$prefix/$package.done"
done
rm -rf "$work"
