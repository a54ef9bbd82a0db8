/*
 * Gives a device its account vault under the data folder, and an image picker only when there is a
 * picture to pick.
 */
#include "engine/device/linux/file_vault.h"
#include "engine/device/linux/linux_services.h"
#include "engine/device/this_device.h"

namespace engine {

void AddFileServices(Device& device, const FilePath& dataFolder, const FilePath& pictureToPick) {
  device.vault = std::make_shared<FileVault>(dataFolder / "vault");
  if (!pictureToPick.empty()) device.imagePicker = MakeFilePicker(pictureToPick, dataFolder / "picked");
}

}  // namespace engine
