#include "localserver/game/Payments.h"

#include "dalcs/BundleDALC.h"
#include "dalcs/VideoOfferDALC.h"
#include "es/EsConstants.h"
#include "localserver/game/Books.h"
#include "localserver/game/Holdings.h"
#include "localserver/game/Shop.h"
#include "model/app/AppInfo.h"
#include "model/error/ErrorCode.h"
#include "runtime/core/Loop.h"
#include "runtime/net/Hash.h"

// Purchases for real money, and rewards for watching videos.

namespace localserver {

using namespace EsConstants;

namespace {

constexpr const char *WEB_PAYMENTS = "_webPayments", *REDEEMED_ORDERS = "redeemedOrders";

// Results of checking a receipt. After SERVER_ERROR and NO_RECEIPT, clients leave the purchase open
// in the store.
enum Verdict { SERVER_ERROR = -1, CREDITED = 0, NO_RECEIPT = 2, FORGED = 3, REDEEMED = 7 };

Json verdict(Verdict code) { return {{PURCHASE_ERROR, code}}; }

bool isGenuine(const Server& server, const std::string& receipt, const std::string& signature) {
  return isSigned(server.settings.storeKey, receipt, signature);
}

// Returns the bundles and starter packs of all variants of the shop.
std::vector<Offer> allOffers(const Server& server) {
  std::vector<Offer> offers;
  for (const pugi::xml_node& bundle : server.data.root("BundleBook.xml").children("bundle"))
    offers.push_back({bundle.attribute("id").as_int(), bundle});
  for (const pugi::xml_node& pack :
       server.data.root("StarterPackBook.xml").children("starterPack")) {
    // Each player sees only one of the pack's pools, so all of them can have the same id.
    const int id = Offer::FIRST_PACK + pack.attribute("id").as_int();
    for (const pugi::xml_node& pool : XMLReader::elements(pack, "pools", "pool"))
      offers.push_back({id, pool});
  }
  return offers;
}

// Returns the offer with this product id. Prefers the player's variant of the shop, but also finds
// products of the other variant.
std::optional<Offer> findProduct(const Server& server, const Player& player,
                                 const std::string& id) {
  if (id.empty()) return std::nullopt;

  std::optional<Offer> found;
  for (const Offer& offer : allOffers(server)) {
    if (offer.productID() != id) continue;
    if (!found || offer.isFor(player)) found = offer;
  }
  return found;
}

// Delivers the product named in the receipt. Limits and sale dates don't apply, because the player
// has already paid.
Json redeem(Server& server, Player& player, const Json& receipt) {
  const std::string order = receipt.at("orderId");
  Shelf& redeemed = server.accounts.shelf(REDEEMED_ORDERS);
  if (redeemed.find(order)) return verdict(REDEEMED);
  const std::optional<Offer> offer = findProduct(server, player, receipt.at("productId"));
  if (!offer || !canDeliver(server, player, *offer)) return verdict(SERVER_ERROR);

  redeemed.edit(order) = player.id;
  Json reply = deliver(server, player, *offer);
  reply.update({{PURCHASE_ERROR, CREDITED},
                {BUNDLE_PRODUCT_ID, offer->productID()},
                {BUNDLE_PRICE, offer->price()},
                {BUNDLE_TRANSACTION_ID, order}});
  return reply;
}

// Delivers a web payment. If that fails, the payment stays in the list and is tried again at the
// next request or login.
Json redeemWeb(Server& server, Player& player, const std::string& order, const Json& receipt) {
  Json reply = redeem(server, player, receipt);
  if (reply.at(PURCHASE_ERROR) != SERVER_ERROR) player.state()[WEB_PAYMENTS].erase(order);
  return reply;
}

Json checkReceipt(Session& session, const ServerObject& request) {
  const std::string& receipt = request.getString(PURCHASE_DATA);
  if (receipt.empty()) return verdict(NO_RECEIPT);
  if (!isGenuine(session.server, receipt, request.getString(PURCHASE_SIGNATURE, "")))
    return verdict(FORGED);
  return redeem(session.server, *session.player, Json::parse(receipt));
}

Json checkWeb(Session& session, const ServerObject& request) {
  Player& player = *session.player;
  const Offer offer = findOffer(session.server, player, request.getInteger(BUNDLE_ID));
  const Json payments = player.state().value(WEB_PAYMENTS, Json::object());
  for (const auto& [order, receipt] : payments.items())
    if (receipt.at("productId") == offer.productID())
      return redeemWeb(session.server, player, order, receipt);
  return verdict(NO_RECEIPT);
}

Json acknowledge(Session&, const ServerObject&) { return Json::object(); }

// Delivers an offer without a payment. The client receives it like the delivery of a web payment.
void deliverForFree(Session& session, int offerId) {
  Player& player = *session.player;
  const Offer offer = findOffer(session.server, player, offerId);
  if (!offer.costsMoney() || !mayBuy(session.server, player, offer))
    throw Refusal{ErrorCode::BUNDLE_SOLDOUT};

  Json delivery = deliver(session.server, player, offer);
  delivery.update(verdict(CREDITED));
  session.push(ServerPlugin::BUNDLE_DALC, BundleDALC::CHECK_WEB, delivery);
}

// Called before the player pays. Usually, the platform's store then takes the payment, and the
// client requests the delivery with the receipt. The local platform has no store, so purchases are
// free and delivered immediately.
Json startPurchase(Session& session, const ServerObject& request) {
  const bool hasStore = session.player->state().at("_platform") != AppInfo::PLATFORM_LOCAL;
  if (!hasStore) deliverForFree(session, request.getInteger(BUNDLE_ID));
  return Json::object();
}

// Videos

pugi::xml_node findVideoOffer(const Server& server, const ServerObject& request) {
  const int id = request.getInteger(VIDEO_OFFER_ID);
  for (const pugi::xml_node& group : server.data.root("VideoOfferBook.xml").children("group"))
    if (const pugi::xml_node offer = withId(group, id)) return offer;
  throw Refusal{ErrorCode::INVALID_BUNDLE};
}

// Returns the time at which the next video is available. It is the same for all offers in a group.
Json& nextVideo(Player& player, const pugi::xml_node& offer) {
  Json& time = player.state()["_videos"][offer.parent().attribute("id").value()];
  if (time.is_null() || isFarAhead(time)) time = 0.0;
  return time;
}

Json getVideoState(Session& session, const ServerObject& request) {
  const pugi::xml_node offer = findVideoOffer(session.server, request);
  return {{VIDEO_OFFER_ID, offer.attribute("id").as_int()},
          {VIDEO_OFFER_RENEW_DATE, nextVideo(*session.player, offer)}};
}

Json rewardVideo(Session& session, const ServerObject& request) {
  const Server& server = session.server;
  Player& player = *session.player;
  const pugi::xml_node offer = findVideoOffer(server, request);
  Json& nextTime = nextVideo(player, offer);
  if (nextTime > Loop::wallClock()) throw Refusal{ErrorCode::BUNDLE_SOLDOUT};

  nextTime = Loop::wallClock() + offer.attribute("duration").as_double() * HOUR;
  const Offer bundle = findOffer(server, player, offer.attribute("bundleID").as_int());
  Json reply = giveContents(server, player, bundle).at(0);  // these bundles give one item
  reply.update(getVideoState(session, request));
  return reply;
}

const Answers answers{
    {ServerPlugin::BUNDLE_DALC, BundleDALC::VALIDATE_PURCHASE, checkReceipt},
    // Sent when the store has reported an error.
    {ServerPlugin::BUNDLE_DALC, BundleDALC::PURCHASE_ERROR, acknowledge},
    {ServerPlugin::BUNDLE_DALC, BundleDALC::CHECK_WEB, checkWeb},
    {ServerPlugin::BUNDLE_DALC, BundleDALC::START_IAP, startPurchase},
    {ServerPlugin::BUNDLE_DALC, BundleDALC::RESTORE_IAP, checkReceipt},
    // Sent when the player has cancelled the purchase.
    {ServerPlugin::BUNDLE_DALC, BundleDALC::CLOSE_IAP, acknowledge},
    {ServerPlugin::VIDEO_OFFER_DALC, VideoOfferDALC::GET_VIDEO_OFFER_DATA, getVideoState},
    {ServerPlugin::VIDEO_OFFER_DALC, VideoOfferDALC::DO_VIDEO_OFFER, rewardVideo},
};

}  // namespace

bool takeWebPayment(Server& server, const std::string& text, const std::string& signature) {
  if (!isGenuine(server, text, signature)) return false;

  const Json receipt = Json::parse(text);
  const std::string platform = receipt.at("platform").dump();  // a number
  const std::string user = receipt.at("user"), order = receipt.at("orderId");
  Player* player = server.accounts.withLogin(platform + "/" + user);
  if (!player) return false;

  // Ignore payments that have already been credited. Otherwise checkWeb() would find them instead
  // of the player's next payment.
  const bool isCredited = server.accounts.shelf(REDEEMED_ORDERS).find(order);
  if (!isCredited) player->state()[WEB_PAYMENTS][order] = receipt;
  return true;
}

void creditWebPayments(Server& server, Player& player) {
  const Json payments = player.state().value(WEB_PAYMENTS, Json::object());
  for (const auto& [order, receipt] : payments.items()) redeemWeb(server, player, order, receipt);
}

}  // namespace localserver
