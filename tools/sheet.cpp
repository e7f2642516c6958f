// Draws pictures side by side into a PNG, without a display:  sheet OUT.png [--scale 2] [--width 1200] [--back #8fbf6a]
// NAME... A name may end in * to mean all that begin so.
#include <SDL_image.h>

#include <cstring>

#include "engine/art.h"
#include "engine/picture.h"

int main(int count, char** arguments) {
  std::string out;
  float scale = 1;
  int width = 1200;
  Color back{0x8f, 0xbf, 0x6a, 255};
  std::vector<std::string> names;
  for (int i = 1; i < count; ++i) {
    const std::string word = arguments[i];
    const char* next = i + 1 < count ? arguments[i + 1] : "";
    if (word == "--scale")
      scale = float(std::atof(next)), ++i;
    else if (word == "--width")
      width = std::atoi(next), ++i;
    else if (word == "--back")
      Color::Parse(next, back), ++i;
    else if (out.empty())
      out = word;
    else if (word.ends_with('*')) {
      for (const std::string& name : ArtNames())
        if (name.starts_with(word.substr(0, word.size() - 1))) names.push_back(name);
    } else
      names.push_back(word);
  }
  struct Placed {
    SDL_Surface* picture;
    SDL_Rect at;
  };
  std::vector<Placed> placed;
  int x = 4, y = 4, row = 0;
  for (const std::string& name : names) {
    const auto art = FindArt(name);
    if (!art) {
      std::printf("no art: %s\n", name.c_str());
      continue;
    }
    SDL_Surface* picture = IMG_LoadSizedSVG_RW(SDL_RWFromConstMem(art->svg.data(), int(art->svg.size())),
                                               int(art->size.x * scale), int(art->size.y * scale));
    if (!picture) {
      std::printf("can't draw %s: %s\n", name.c_str(), SDL_GetError());
      continue;
    }
    if (x + picture->w + 4 > width && x > 4) x = 4, y += row + 4, row = 0;
    placed.push_back({picture, {x, y, picture->w, picture->h}});
    x += picture->w + 4;
    row = std::max(row, picture->h);
  }
  SDL_Surface* sheet = SDL_CreateRGBSurfaceWithFormat(0, width, y + row + 4, 32, SDL_PIXELFORMAT_RGBA32);
  SDL_FillRect(sheet, nullptr, SDL_MapRGBA(sheet->format, back.r, back.g, back.b, back.a));
  for (Placed& p : placed) SDL_BlitSurface(p.picture, nullptr, sheet, &p.at);
  return IMG_SavePNG(sheet, out.c_str());
}
