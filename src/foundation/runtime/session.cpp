#include "foundation/runtime/session.h"

#include "engine/world/of_world.h"

Session& Session::Current() { return PerWorld<Session>(); }
