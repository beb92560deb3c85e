#pragma once

#include "model/book/Catalogue.h"

// The template of a post that players share. Marks in its texts, such as {*PLAYERNAME*}, are filled
// in when it is shared.
struct SocialReference {
  int id;
  std::string event;  // what it tells about, one of SocialBook's
  std::string title, description, caption;
  std::string linkURL;  // behind the address of the game
  std::string iconURL;  // the whole address of a picture; empty where the event chooses one
};

class SocialBook : public Catalogue<SocialReference> {
 public:
  static constexpr std::string_view SOCIAL_ACQUIRE_CURIO = "acquirecurio",
                                    SOCIAL_EVOLVE_CURIO = "evolvecurio",
                                    SOCIAL_ACHIEVEMENT_COMPLETE = "achievementcomplete",
                                    SOCIAL_PVP_VICTORY = "pvpvictory",
                                    SOCIAL_REFERRAL_CODE = "referralcode";

  static void init();
  static Record<SocialReference> lookupByEvent(std::string_view event);  // the first
};
