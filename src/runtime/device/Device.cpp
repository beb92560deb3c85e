#include "runtime/device/Device.h"

#include <cstdio>
#include <ifaddrs.h>
#include <net/if.h>
#include <netpacket/packet.h>
#include <stdexcept>
#include <sys/utsname.h>
#include <utility>

#include "runtime/core/Errors.h"

namespace {

auto& knownDevices() {
  static auto* devices = new std::map<std::string, void (*)(Device&, Device::Parameters&)>;
  return *devices;
}

}  // namespace

void HostPage::expect(const std::string& name, const Object* owner, Callback callback) {
  callbacks_.insert_or_assign(name, std::pair(Bond(owner), std::move(callback)));
}

void HostPage::callBack(const std::string& name, const nlohmann::json& argument) {
  const auto expected = callbacks_.extract(name);
  if (expected && expected.mapped().first.alive())
    guarded([&] { expected.mapped().second(argument); });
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
  found->second(current(), parameters);
}

void Device::close() { const Device ended = std::exchange(current(), {}); }

std::string Device::systemOfThisMachine() {
  utsname names{};
  return uname(&names) == 0 ? std::string(names.sysname) + " " + names.release : "";
}

std::string Device::networkAddress() {
  ifaddrs* interfaces = nullptr;
  if (getifaddrs(&interfaces) != 0) return "";
  std::string text;
  for (const ifaddrs* at = interfaces; at && text.empty(); at = at->ifa_next) {
    const bool active = (at->ifa_flags & IFF_UP) && !(at->ifa_flags & IFF_LOOPBACK);
    if (!active || !at->ifa_addr || at->ifa_addr->sa_family != AF_PACKET) continue;
    const auto* link = reinterpret_cast<const sockaddr_ll*>(at->ifa_addr);
    for (std::size_t i = 0; i < link->sll_halen && i < sizeof link->sll_addr; ++i) {
      char digits[4];
      std::snprintf(digits, sizeof digits, i ? ":%02X" : "%02X", link->sll_addr[i]);
      text += digits;
    }
  }
  freeifaddrs(interfaces);
  return text;
}
