// Finds functions of libraries that SDL loads itself, such as the libraries of X11. The game isn't linked with them,
// because SDL doesn't need them on each display. Only some versions of SDL load them in such a way that
// dlsym(RTLD_DEFAULT, ...) finds them, too.
#pragma once

#include <dlfcn.h>

// Returns a function of a library such as "libX11.so.6", or null if the library isn't loaded.
//
//   if (const auto sync = FindLoadedFunction<decltype(XSync)>("libX11.so.6", "XSync")) sync(display, False);
template <class Function>
Function* FindLoadedFunction(const char* libraryName, const char* functionName) {
  // The library is never closed, so the function stays valid. With null, dlsym would search all other libraries.
  void* library = dlopen(libraryName, RTLD_LAZY | RTLD_NOLOAD);
  return library ? reinterpret_cast<Function*>(dlsym(library, functionName)) : nullptr;
}
