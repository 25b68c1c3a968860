// Joins the storage library to the object layer.
#pragma once

namespace ODM {

/// Registers the storage under its name, "Varok_Mosda4", and lets OOMosdaC::init do so again.
void startStorageBinding();

}  // namespace ODM
