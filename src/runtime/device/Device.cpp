#include "runtime/device/Device.h"

#include <algorithm>
#include <cstdio>
#include <ifaddrs.h>
#include <net/if.h>
#include <netpacket/packet.h>
#include <stdexcept>
#include <sys/utsname.h>
#include <utility>

#include "runtime/core/Errors.h"

namespace {

using Equip = void (*)(Device&, Device::Parameters&);

std::map<std::string, Equip>& knownDevices() {
  static auto* devices = new std::map<std::string, Equip>;
  return *devices;
}

bool isActive(const ifaddrs& interface) {
  const bool isUp = interface.ifa_flags & IFF_UP;
  const bool isLoopback = interface.ifa_flags & IFF_LOOPBACK;
  return isUp && !isLoopback;
}

// Returns a text such as "00:1A:2B:3C:4D:5E", or an empty string if the interface has no hardware
// address.
std::string addressOf(const ifaddrs& interface) {
  const bool hasAddress = interface.ifa_addr && interface.ifa_addr->sa_family == AF_PACKET;
  if (!hasAddress) return "";

  const auto* link = reinterpret_cast<const sockaddr_ll*>(interface.ifa_addr);
  const std::size_t size = std::min<std::size_t>(link->sll_halen, sizeof link->sll_addr);
  std::string text;
  for (std::size_t i = 0; i < size; ++i) {
    char digits[3];
    std::snprintf(digits, sizeof digits, "%02X", link->sll_addr[i]);
    if (i > 0) text += ':';
    text += digits;
  }
  return text;
}

}  // namespace

void HostPage::expect(const std::string& name, const Object* owner, Callback callback) {
  callbacks_.insert_or_assign(name, std::pair(Bond(owner), std::move(callback)));
}

void HostPage::callBack(const std::string& name, const nlohmann::json& argument) {
  // Forget the callback first, because it may only be called once.
  const auto expected = callbacks_.extract(name);
  if (!expected) return;

  const auto& [owner, callback] = expected.mapped();
  if (owner.alive()) guarded([&] { callback(argument); });
}

Device& Device::current() {
  static auto* device = new Device;
  return *device;
}

bool Device::define(const std::string& name, void (*equip)(Device&, Parameters&)) {
  return knownDevices().emplace(name, equip).second;
}

void Device::open(const std::string& name, Parameters& parameters) {
  close();
  current().files = FileChooser::ofDesktop();
  if (name.empty()) return;

  const auto found = knownDevices().find(name);
  if (found == knownDevices().end()) throw std::invalid_argument("There is no device " + name);
  const Equip equip = found->second;
  equip(current(), parameters);
}

void Device::close() {
  // The old device is destroyed at the end, when current() already returns a new one.
  const Device closed = std::exchange(current(), Device());
}

std::string Device::systemOfThisMachine() {
  utsname names{};
  if (uname(&names) != 0) return "";
  return std::string(names.sysname) + " " + names.release;
}

std::string Device::hardwareAddress() {
  ifaddrs* interfaces = nullptr;
  if (getifaddrs(&interfaces) != 0) return "";

  std::string address;
  for (const ifaddrs* at = interfaces; at && address.empty(); at = at->ifa_next) {
    if (isActive(*at)) address = addressOf(*at);
  }
  freeifaddrs(interfaces);
  return address;
}
