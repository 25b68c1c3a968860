#include "storage_binding/start.h"

#include "object_layer/core/connection.h"
#include "storage_binding/storage.h"

namespace ODM {

namespace {

class KV7StorageFactoryC : public AbstractStorageFactoryI {
public:
  StorageI* createStorage() override { return isRegistered() ? new KV7StorageC : nullptr; }
  bool registerFactory() override {
    return StorageFactoryRegistryC::instance()->registerFactory(defaultStorageFactoryName, this);
  }
  bool unregisterFactory() override {
    return !StorageFactoryRegistryC::exists() ||
           StorageFactoryRegistryC::instance()->unregisterFactory(defaultStorageFactoryName);
  }

private:
  bool isRegistered() const {
    return StorageFactoryRegistryC::exists() &&
           StorageFactoryRegistryC::instance()->findFactory(defaultStorageFactoryName) == this;
  }
};

void registerStorage() {
  static auto& factory = *new KV7StorageFactoryC;  // connections may outlast static objects
  factory.registerFactory();
}

}  // namespace

void startStorageBinding() {
  setStorageStarter(registerStorage);
  registerStorage();
}

}  // namespace ODM
