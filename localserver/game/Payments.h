#pragma once

#include "localserver/Server.h"

namespace localserver {

// Stores a payment reported by a web store until the player's client asks for it. Returns false if
// the signature is invalid or the player is unknown.
bool takeWebPayment(Server& server, const std::string& receipt, const std::string& signature);

// Delivers web payments that are still waiting for the player's client.
void creditWebPayments(Server& server, Player& player);

}  // namespace localserver
