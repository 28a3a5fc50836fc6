// Films as people write them, in content/films (README.md there): a line for each film with the parts of its
// sound below it, and a painted picture whose numbers change with time.
#pragma once

#include "forge/film/encoder.h"
#include "forge/forge.h"
#include "forge/paint/statement.h"
#include "forge/sound/recipe.h"

namespace Forge
{

inline constexpr std::string_view kFilmFolder = "content/films";

struct FilmText
{
    std::string name; // of the file in data/locale
    FilmCoding coding;
    std::vector<PaintStatement> picture;
    SoundRecipe sound;

    std::size_t frames() const { return std::size_t(std::lround(sound.seconds() * coding.rate)); }
};
std::vector<FilmText> readFilms(const Place& place);

Picture paintFilmFrame(const Place& place, const FilmText& film, std::size_t frame);
std::vector<AV::FRAME> paintFilm(const Place& place, const FilmText& film); // on all processors

// Puts the picture's chunks and the sound's in the order in which they are needed.
std::vector<std::byte> joinFilm(std::span<const std::vector<std::byte>> packets, int rate,
                                const SoundSample& sound);

} // namespace Forge
