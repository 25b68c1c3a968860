// The start of the exported handles.
#pragma once

namespace ODM {

/// From now on the library's objects make handles for themselves. May be called again.
void startInterface();

}  // namespace ODM
