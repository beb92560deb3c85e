#pragma once

#include "localserver/Server.h"

namespace localserver {

// Keeps a payment that a store on the web tells of, until its player's client asks for it. False
// for a receipt that is not the store's or names nobody.
bool takeWebPayment(Server& server, const std::string& receipt, const std::string& signature);

// Hands over what was paid on the web and never asked for. Those stores can't restore anything.
void creditWebPayments(Server& server, Player& player);

}  // namespace localserver
