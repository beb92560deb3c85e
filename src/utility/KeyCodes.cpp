/*
 * Translates between key names and key codes by searching one list of pairs from front to back.
 * allKeys() builds the list, keys() keeps it for the rest of the run, and both lookups read it. A
 * code may have several names, so the order in which pairs are added decides which name is
 * returned.
 */
#include "utility/KeyCodes.h"

#include <utility>
#include <vector>

namespace {

using Keys = std::vector<std::pair<std::string, int>>;

// The codes are the same as in web browsers (KeyboardEvent.keyCode). Those of the mouse buttons are
// negative.
Keys allKeys() {
  constexpr int numberPad0 = 96, f1 = 112;
  // ENTER stands before NPENTER so that code 13 is named ENTER; likewise, 187 is named EQUAL.
  Keys keys = {
      {"NP*", 106},      {"NP+", 107},    {"NP-", 109},       {"NP.", 110},    {"NP/", 111},
      {"BACKSPACE", 8},  {"TAB", 9},      {"ENTER", 13},      {"NPENTER", 13}, {"SHIFT", 16},
      {"CTRL", 17},      {"PAUSE", 19},   {"CAPS", 20},       {"ESC", 27},     {"SPACE", 32},
      {"PGUP", 33},      {"PGDN", 34},    {"END", 35},        {"HOME", 36},    {"LEFT", 37},
      {"UP", 38},        {"RIGHT", 39},   {"DOWN", 40},       {"INS", 45},     {"DEL", 46},
      {"NUMLCK", 144},   {"SCRLCK", 145}, {"SCOLON", 186},    {";", 186},      {":", 186},
      {"EQUAL", 187},    {"=", 187},      {"+", 187},         {"COMMA", 188},  {",", 188},
      {"<", 188},        {"MINUS", 189},  {"-", 189},         {"_", 189},      {"PERIOD", 190},
      {".", 190},        {">", 190},      {"FSLASH", 191},    {"/", 191},      {"?", 191},
      {"FSLASH2", 191},  {"ACCENT", 192}, {"`", 192},         {"~", 192},      {"LBRACKET", 219},
      {"[", 219},        {"{", 219},      {"BSLASH", 220},    {"\\", 220},     {"|", 220},
      {"RBRACKET", 221}, {"]", 221},      {"}", 221},         {"QUOTE", 222},  {"'", 222},
      {"\"", 222},       {"MOUSE", -1},   {"RIGHT_MOUSE", -2}};

  for (char letter = 'A'; letter <= 'Z'; ++letter) {
    const char small = static_cast<char>(letter - 'A' + 'a');
    // The capital goes in first, so code 65 is named A, while a also finds 65.
    keys.emplace_back(std::string(1, letter), letter);
    keys.emplace_back(std::string(1, small), letter);
  }
  for (int digit = 0; digit <= 9; ++digit) {
    const std::string name = std::to_string(digit);
    // The N form goes in before the bare digit, so code 55 is named N7.
    keys.emplace_back("N" + name, '0' + digit);
    keys.emplace_back(name, '0' + digit);
    keys.emplace_back("NP" + name, numberPad0 + digit);
  }
  for (int key = 1; key <= 15; ++key) {
    if (key != 10) keys.emplace_back("F" + std::to_string(key), f1 + key - 1);  // F10 has no name
  }
  return keys;
}

// If several names have the same code, getKeyName() returns the first.
const Keys& keys() {
  // Built on the first call only; initialisation of a local static is thread-safe.
  static const Keys keys = allKeys();
  return keys;
}

}  // namespace

int KeyCodes::getKeyCode(std::string_view name) {
  for (const auto& [key, code] : keys()) {
    // The comparison is case-sensitive, so Enter isn't found and gives 0.
    if (key == name) return code;
  }
  return 0;
}

std::string KeyCodes::getKeyName(int code) {
  for (const auto& [key, keyCode] : keys()) {
    if (keyCode == code) return key;
  }
  return "";
}
