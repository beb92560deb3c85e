/*
 * Builds jobs from their data elements, translating the words for objective and target into the
 * enum constants. The word tables and the enums are tied together by position, and anything
 * unrecognised becomes 0. The protected constructor reads what navigation needs, and the public
 * one delegates to it before filling in the rest.
 */
#include "model/job/JobRef.h"

#include <algorithm>

#include "model/assets/AssetURL.h"
#include "model/dialog/DialogBook.h"
#include "model/pet/PetTypeBook.h"
#include "model/variable/VariableBook.h"

using namespace XMLReader;

namespace {

// Indexed by JobRef::Objective and JobRef::Target.
constexpr std::string_view objectives[] = {
    "none",    "defeat", "level",  "feed",  "plinko", "craft", "obtain",   "fight",         "equip",
    "upgrade", "refer",  "friend", "train", "fusion", "spend", "facebook", "equiporupgrade"};
// Some words differ from the constants' names: "zonenode" at index 7 is TARGET_NODE_IN_ZONE.
constexpr std::string_view targets[] = {"none",        "self",     "pet",
                                        "node",        "pvp",      "guild",
                                        "enchant",     "zonenode", "teamtype",
                                        "teamhastype", "job",      "totalstars",
                                        "starrewards", "currency", "bundle",
                                        "raid",        "building", "storyguild",
                                        "fblogin",     "fblike",   "raidorholdpoint"};
// These checks catch a word or constant that was added on one side only, but not two entries in a
// different order.
static_assert(std::size(objectives) == JobRef::OBJ_EQUIP_OR_UPGRADE + 1);
static_assert(std::size(targets) == JobRef::TARGET_RAID_OR_HOLDPOINT + 1);

}  // namespace

// Lore, background, dialogs, pet type, required jobs and rewards stay empty with this constructor.
JobRef::JobRef(BaseRef base, const pugi::xml_node& element, int count)
    : BaseRef(std::move(base)),
      objective_(getObjective(text(element, "objective"))),
      count_(count),
      target_(getTarget(text(element, "target"))),
      zoneID_(integer(element, "zoneID")),
      nodeID_(integer(element, "nodeID")),
      difficulty_(integer(element, "difficulty")),
      petID_(integer(element, "petID")),
      bundleID_(integer(element, "bundleID")),
      buildingID_(integer(element, "buildingID")) {}

JobRef::JobRef(const pugi::xml_node& job)
    : JobRef(readRef(integer(job, "id"), job, {AssetURL::JOB_THUMBNAIL, AssetURL::JOB_ICON}), job,
             integer(job, "count")) {
  lore_ = content(job.child("lore"));
  background_ = picturePath(job, "background", AssetURL::JOB_BG);
  // The pet type and the dialogs are looked up once, while the job is being built, so entries
  // added to their books later aren't picked up.
  petType_ = PetTypeBook::getTypeRef(text(job, "petType"));
  startDialog_ = DialogBook::lookup(text(job, "startDialog"));
  completeDialog_ = DialogBook::lookup(text(job, "completeDialog"));
  jobsRequired_ = ids(job, "jobsReq");
  setRewards(ItemData::fromXMLList(elements(job, "rewards", "item")));
}

AssetPath JobRef::getBackgroundAsset() const { return {background_, loadLocal()}; }

int JobRef::getObjective(std::string_view name) {
  // The maximum raises a negative index, for a word that isn't in the table, to 0. "fusion" is at
  // index 13, which is OBJ_FUSION.
  return std::max<int>(OBJ_NONE, indexOfWord(objectives, name));
}

int JobRef::getTarget(std::string_view name) {
  return std::max<int>(TARGET_NONE, indexOfWord(targets, name));
}

bool JobRef::isJobATrainEquipOrFuse(const JobRef& job) {
  // OBJ_UPGRADE alone isn't included, although OBJ_EQUIP_OR_UPGRADE is.
  constexpr int improvements[] = {OBJ_EQUIP, OBJ_EQUIP_OR_UPGRADE, OBJ_FUSION, OBJ_TRAIN};
  return std::ranges::count(improvements, job.objective()) > 0;
}

int JobRef::getCompleteAllTasksJobID() { return VariableBook::completeAllTasksJobID(); }
