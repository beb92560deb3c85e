#pragma once

class ServerObject;

class Catalogues {
 public:
  // Rebuilds all catalogues from the files in the message. Throws if a required file is missing or
  // malformed.
  static void build(const ServerObject& message);
};
