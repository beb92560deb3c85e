#pragma once

class ServerObject;

// All catalogues of the static data.
class Catalogues {
 public:
  // Fills them anew from the files of a message. Throws when a file that the game needs is missing
  // or broken.
  static void build(const ServerObject& message);
};
