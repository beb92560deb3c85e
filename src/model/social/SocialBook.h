#pragma once

#include "model/book/Catalogue.h"

// The template of a post that players can share. Placeholders in its text, such as {*PLAYERNAME*},
// are filled in when it is shared.
struct SocialReference {
  int id;
  std::string event;  // one of the constants in SocialBook
  std::string title, description, caption;
  std::string linkURL;  // appended to the address of the game
  std::string iconURL;  // full address; empty if the picture depends on the event
};

class SocialBook : public Catalogue<SocialReference> {
 public:
  static constexpr std::string_view SOCIAL_ACQUIRE_CURIO = "acquirecurio",
                                    SOCIAL_EVOLVE_CURIO = "evolvecurio",
                                    SOCIAL_ACHIEVEMENT_COMPLETE = "achievementcomplete",
                                    SOCIAL_PVP_VICTORY = "pvpvictory",
                                    SOCIAL_REFERRAL_CODE = "referralcode";

  static void init();
  static Record<SocialReference> lookupByEvent(std::string_view event);  // returns the first match
};
