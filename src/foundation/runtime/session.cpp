/*
 * Finds the Session of the current World, or creates it on first use.
 */
#include "foundation/runtime/session.h"

#include "engine/world/per_world.h"

Session& Session::Current() { return GetOrCreateForWorld<Session>(); }
