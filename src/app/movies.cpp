/*
 * Plays movies with the music muted, not stopped, and notes when the intro has been played.
 */
#include "app/movies.h"

#include "app/shell.h"
#include "data/archives/virtual_path.h"
#include "ui/screens/movie_screen.h"
#include "ui/settings/settings_store.h"

namespace vh::app {

void playMovies(Shell& shell, std::initializer_list<std::string_view> names) {
    shell.music.masterVolume = shell.music.musicVolume = 0;
    for (const std::string_view name : names) playIntro(shell.screens(), u8path(shell.folder.path), name);
    // The volumes come back from the settings, so nothing has to be remembered across the movies.
    shell.music.masterVolume = shell.settings.value.masterVol;
    shell.music.musicVolume = shell.settings.value.bgmVol;
}

void playOpeningMovies(Shell& shell) {
    playMovies(shell, {"1.zrb"});
    if (!shell.settings.value.playMovie) return;
    playMovies(shell, {"2.zrb"});
    // Cleared only after the intro, so a program that ends during it plays it again next time.
    shell.settings.value.playMovie = false;
    shell.settings.save();
}

}  // namespace vh::app
