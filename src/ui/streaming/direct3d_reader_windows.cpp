/*
 * Reads the renderer's picture through Direct3D 11 or 9 and hands it to the stream as opaque RGBA
 * rows. With Direct3D 11, a frame first collects the oldest copy if the card has finished it, then
 * issues a copy of the current back buffer, so pictures arrive late but without a wait. With
 * Direct3D 9, the picture is shrunk on the card, copied to system memory and handed over in one
 * call. In both, false sends the caller to SDL_RenderReadPixels, while true means that the frame
 * is dealt with, even if no picture came of it.
 */
#include "ui/streaming/picture_reader.h"

#include <SDL_system.h>
#include <array>
#include <d3d11.h>
#include <d3d9.h>
#include <string_view>
#include <wrl/client.h>

namespace vh {
namespace {

using Microsoft::WRL::ComPtr;

enum class ByteOrder { RedFirst, BlueFirst };

// The back buffer's fourth byte means nothing, so the picture is made opaque.
void copyRows(const void* rows, std::size_t pitch, PixelSize size, ByteOrder order, Bytes& pixels) {
    pixels.resize(std::size_t{4} * size.w * size.h);
    // The outer colours swap places by index: for BlueFirst, red is 2, so byte 2 goes to out[0]
    // and byte 0 to out[2].
    const int red = order == ByteOrder::RedFirst ? 0 : 2;
    std::uint8_t* out = pixels.data();
    for (int y = 0; y < size.h; ++y) {
        // Rows can lie further apart than 4 * size.w bytes, so the start of each is found from the
        // pitch.
        const std::uint8_t* in = static_cast<const std::uint8_t*>(rows) + y * pitch;
        for (int x = 0; x < size.w; ++x, in += 4, out += 4)
            out[0] = in[red], out[1] = in[1], out[2] = in[2 - red], out[3] = 255;
    }
}

PixelSize sizeOf(const auto& description) {
    return {static_cast<int>(description.Width), static_cast<int>(description.Height)};
}

// Copies into three staging textures in turn, and maps them only when the card is done with them.
class Direct3d11Reader final : public PictureReader {
  public:
    explicit Direct3d11Reader(Gpu& target) : gpu(target) {}

    bool read(video::Stream& stream, PixelSize streamSize, const video::StreamCursor& cursor) override {
        if (!followDevice()) return false;
        const ComPtr<ID3D11Texture2D> back = backBuffer();
        if (!back) return false;
        D3D11_TEXTURE2D_DESC form;
        back->GetDesc(&form);
        if (!isReadable(form)) return false;

        const PixelSize window = sizeOf(form), fitted = shrunkToFit(window, streamSize);
        // The fitted size must be at most half the window both ways. In a 3840x2160 window, a
        // fitted 1280x720 gives 2560 and 1440, so 1920x1080 is read; a fitted 2560x1440 leaves the
        // window whole, as does a failed halve().
        const bool halved = 2 * fitted.w <= window.w && 2 * fitted.h <= window.h && halve(*back.Get(), form);
        const PixelSize size = halved ? PixelSize{window.w / 2, window.h / 2} : window;
        // A new size or format drops the textures together with the copies still pending in them,
        // and both counters start again at 0.
        if (size != staging.size || form.Format != staging.format) staging = {size, form.Format};

        // Collecting first can free a slot for the copy of this frame.
        collect(stream);
        return issue(halved ? mips.texture.Get() : back.Get(), halved ? 1 : 0, cursor);
    }

  private:
    struct Mips {
        PixelSize size = {};
        DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
        ComPtr<ID3D11Texture2D> texture = {};
        ComPtr<ID3D11ShaderResourceView> view = {};
        BudgetShare share = {};
    };
    struct Slot {
        ComPtr<ID3D11Texture2D> texture;
        video::StreamCursor cursor;
    };
    struct Staging {
        PixelSize size = {};
        DXGI_FORMAT format = DXGI_FORMAT_UNKNOWN;
        std::array<Slot, 3> slots = {};
        // Both only grow within one Staging, and their difference, 0 to 3, is the number of copies
        // pending. Picture 4 lies in slot 4 % 3 = 1.
        std::uint64_t issued = 0, collected = 0;

        Slot& slotOf(std::uint64_t picture) { return slots[picture % slots.size()]; }
    };

    // copyRows() takes four bytes a pixel, and a multisampled texture cannot be copied into a
    // staging texture with one sample.
    static bool isReadable(const D3D11_TEXTURE2D_DESC& form) {
        return (form.Format == DXGI_FORMAT_B8G8R8A8_UNORM || form.Format == DXGI_FORMAT_B8G8R8X8_UNORM ||
                form.Format == DXGI_FORMAT_R8G8B8A8_UNORM) &&
               form.SampleDesc.Count == 1 && form.ArraySize == 1;
    }

    static D3D11_TEXTURE2D_DESC formOf(PixelSize size, DXGI_FORMAT format) {
        D3D11_TEXTURE2D_DESC form{};
        form.Width = static_cast<UINT>(size.w);
        form.Height = static_cast<UINT>(size.h);
        form.Format = format;
        form.MipLevels = form.ArraySize = form.SampleDesc.Count = 1;
        return form;
    }

    bool followDevice() {
        ComPtr<ID3D11Device> current;
        // SDL hands out a reference of its own, so Attach() takes it over without counting
        // another.
        current.Attach(SDL_RenderGetD3D11Device(gpu.renderer()));
        if (!current) return false;
        if (current.Get() != device.Get()) {
            // Textures belong to the device that made them. The old device is held until here, so
            // a new one cannot have the same address and pass for it.
            mips = {};
            staging = {};
            device = current;
            device->GetImmediateContext(context.ReleaseAndGetAddressOf());
        }
        return context.Get() != nullptr;
    }

    ComPtr<ID3D11Texture2D> backBuffer() {
        SDL_Renderer* const renderer = gpu.renderer();
        // With a render target set, the view bound below would be that texture and not the window.
        if (SDL_GetRenderTarget(renderer)) return nullptr;
        // The renderer binds its back buffer only when it draws, so it gets a point that cannot be seen.
        SDL_Color colour;
        SDL_BlendMode blend;
        SDL_GetRenderDrawColor(renderer, &colour.r, &colour.g, &colour.b, &colour.a);
        SDL_GetRenderDrawBlendMode(renderer, &blend);
        SDL_SetRenderDrawColor(renderer, 0, 0, 0, 0);
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND);
        SDL_RenderDrawPoint(renderer, 0, 0);
        // SDL has queued the point with its own colour and blend mode, so the caller's can be put
        // back before the flush.
        SDL_SetRenderDrawColor(renderer, colour.r, colour.g, colour.b, colour.a);
        SDL_SetRenderDrawBlendMode(renderer, blend);
        if (SDL_RenderFlush(renderer) != 0) return nullptr;

        ComPtr<ID3D11RenderTargetView> view;
        ComPtr<ID3D11Resource> resource;
        ComPtr<ID3D11Texture2D> texture;
        context->OMGetRenderTargets(1, view.GetAddressOf(), nullptr);
        if (view) view->GetResource(resource.GetAddressOf());
        if (resource) resource.As(&texture);
        return texture;
    }

    // Leaves the picture at half its size in the second level of `mips`.
    bool halve(ID3D11Texture2D& back, const D3D11_TEXTURE2D_DESC& backForm) {
        const PixelSize size = sizeOf(backForm);
        if (size != mips.size || backForm.Format != mips.format) {
            mips = {size, backForm.Format};
            D3D11_TEXTURE2D_DESC form = formOf(size, backForm.Format);
            form.MipLevels = 2;
            form.Usage = D3D11_USAGE_DEFAULT;
            form.BindFlags = D3D11_BIND_SHADER_RESOURCE | D3D11_BIND_RENDER_TARGET;
            form.MiscFlags = D3D11_RESOURCE_MISC_GENERATE_MIPS;
            if (FAILED(device->CreateTexture2D(&form, nullptr, mips.texture.GetAddressOf())) ||
                FAILED(device->CreateShaderResourceView(mips.texture.Get(), nullptr,
                                                        mips.view.GetAddressOf()))) {
                mips = {};
                return false;
            }
            // The full level takes 4 bytes a pixel and the half level a quarter of that. At
            // 1920x1080 these are 8294400 and 2073600 bytes, together 5 * 1920 * 1080 = 10368000.
            mips.share = BudgetShare(gpu.budget, std::uint64_t{5} * size.w * size.h);
        }
        context->CopySubresourceRegion(mips.texture.Get(), 0, 0, 0, 0, &back, 0, nullptr);
        context->GenerateMips(mips.view.Get());
        return true;
    }

    // At most one picture a frame, the oldest: the card finishes them in their order.
    void collect(video::Stream& stream) {
        if (staging.collected == staging.issued) return;
        const Slot& slot = staging.slotOf(staging.collected);
        D3D11_MAPPED_SUBRESOURCE mapped;
        const HRESULT result =
            context->Map(slot.texture.Get(), 0, D3D11_MAP_READ, D3D11_MAP_FLAG_DO_NOT_WAIT, &mapped);
        // The count stays as it is, so the same copy is tried again in the next call.
        if (result == DXGI_ERROR_WAS_STILL_DRAWING) return;
        // Counted before the failure check, so that a copy that cannot be mapped is given up and
        // does not hold back those behind it.
        ++staging.collected;
        if (FAILED(result)) return;
        copyRows(mapped.pData, mapped.RowPitch, staging.size,
                 staging.format == DXGI_FORMAT_R8G8B8A8_UNORM ? ByteOrder::RedFirst : ByteOrder::BlueFirst,
                 pixels);
        context->Unmap(slot.texture.Get(), 0);
        // The pointer comes from the frame that was copied, not from the current one, so that it
        // matches the picture.
        stream.cursor(slot.cursor);
        stream.video(pixels, staging.size.w, staging.size.h);
    }

    bool issue(ID3D11Texture2D* source, UINT level, const video::StreamCursor& cursor) {
        // With three copies pending, this frame is left out. True keeps the caller from the read
        // that would wait.
        if (staging.issued - staging.collected == staging.slots.size()) return true;
        Slot& slot = staging.slotOf(staging.issued);
        // Made on first use and kept until `staging` is replaced. On failure the count has not
        // moved, so collect() does not meet a slot without a texture.
        if (!slot.texture) {
            D3D11_TEXTURE2D_DESC form = formOf(staging.size, staging.format);
            form.Usage = D3D11_USAGE_STAGING;
            form.CPUAccessFlags = D3D11_CPU_ACCESS_READ;
            if (FAILED(device->CreateTexture2D(&form, nullptr, slot.texture.GetAddressOf()))) return false;
        }
        context->CopySubresourceRegion(slot.texture.Get(), 0, 0, 0, 0, source, level, nullptr);
        slot.cursor = cursor;
        ++staging.issued;
        return true;
    }

    Gpu& gpu;
    ComPtr<ID3D11Device> device;
    ComPtr<ID3D11DeviceContext> context;
    Mips mips;
    Staging staging;
    Bytes pixels;
};

// This version has no way to read without waiting, but it can shrink first.
class Direct3d9Reader final : public PictureReader {
  public:
    explicit Direct3d9Reader(Gpu& target) : gpu(target) {}

    bool read(video::Stream& stream, PixelSize streamSize, const video::StreamCursor& cursor) override {
        ComPtr<IDirect3DDevice9> device;
        device.Attach(SDL_RenderGetD3D9Device(gpu.renderer()));
        if (!device) return false;
        // In these states SDL's own way would fail too, so the picture is left out.
        if (FAILED(device->TestCooperativeLevel()) || SDL_GetRenderTarget(gpu.renderer()) ||
            SDL_RenderFlush(gpu.renderer()) != 0)
            return true;

        ComPtr<IDirect3DSurface9> source;
        D3DSURFACE_DESC form;
        if (FAILED(device->GetBackBuffer(0, 0, D3DBACKBUFFER_TYPE_MONO, source.GetAddressOf())) ||
            FAILED(source->GetDesc(&form)) ||
            (form.Format != D3DFMT_A8R8G8B8 && form.Format != D3DFMT_X8R8G8B8) ||
            form.MultiSampleType != D3DMULTISAMPLE_NONE)
            return false;
        const PixelSize size = shrunkToFit(sizeOf(form), streamSize);
        if (size != sizeOf(form)) source = shrunk(*device.Get(), source.Get(), size, form.Format);
        if (!source || !prepareCopy(*device.Get(), size, form.Format)) return false;

        D3DLOCKED_RECT locked;
        // GetRenderTargetData() wants the same size and format on both sides, which prepareCopy()
        // has seen to.
        if (FAILED(device->GetRenderTargetData(source.Get(), copy.surface.Get())) ||
            FAILED(copy.surface->LockRect(&locked, nullptr, D3DLOCK_READONLY)))
            return true;
        // Both accepted formats name their bytes from the highest down, so in memory blue comes
        // first.
        copyRows(locked.pBits, static_cast<std::size_t>(locked.Pitch), size, ByteOrder::BlueFirst, pixels);
        copy.surface->UnlockRect();
        stream.cursor(cursor);
        stream.video(pixels, size.w, size.h);
        return true;
    }

  private:
    // In the computer's own memory.
    struct Copy {
        const IDirect3DDevice9* device = nullptr;
        PixelSize size = {};
        D3DFORMAT format = D3DFMT_UNKNOWN;
        ComPtr<IDirect3DSurface9> surface = {};
    };

    // The target is not kept from frame to frame: while it exists, the renderer cannot reset its device.
    static ComPtr<IDirect3DSurface9> shrunk(IDirect3DDevice9& device, IDirect3DSurface9* whole,
                                            PixelSize size, D3DFORMAT format) {
        ComPtr<IDirect3DSurface9> target;
        if (FAILED(device.CreateRenderTarget(size.w, size.h, format, D3DMULTISAMPLE_NONE, 0, FALSE,
                                             target.GetAddressOf(), nullptr)) ||
            FAILED(device.StretchRect(whole, nullptr, target.Get(), nullptr, D3DTEXF_LINEAR)))
            return nullptr;
        return target;
    }

    bool prepareCopy(IDirect3DDevice9& device, PixelSize size, D3DFORMAT format) {
        // A failed creation leaves the surface empty, so the next call tries again instead of
        // taking the matching size for success.
        if (copy.surface && copy.device == &device && copy.size == size && copy.format == format) return true;
        copy = {&device, size, format};
        return SUCCEEDED(device.CreateOffscreenPlainSurface(size.w, size.h, format, D3DPOOL_SYSTEMMEM,
                                                            copy.surface.GetAddressOf(), nullptr));
    }

    Gpu& gpu;
    Copy copy;
    Bytes pixels;
};

}  // namespace

// FrameCapture keeps a null result too, and then reads through SDL until its release().
std::unique_ptr<PictureReader> makeDirect3dReader(Gpu& gpu) {
    const std::string_view driver = gpu.driverName();
    if (driver == "direct3d11") return std::make_unique<Direct3d11Reader>(gpu);
    if (driver == "direct3d") return std::make_unique<Direct3d9Reader>(gpu);
    return nullptr;
}

}  // namespace vh
