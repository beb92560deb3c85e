/*
 * Finds, creates and erases records, keeping erased ones in the map as null so that the journal's
 * pointers to them stay valid.
 */
#include "localserver/Stored.h"

namespace localserver {

Stored& Shelf::place(const Json& key, const Json& state) {
  // If the key already has a record, even an erased one, `state` is ignored.
  return records_.try_emplace(key, journal_, name_, key, state).first->second;
}

const Json* Shelf::find(const Json& key) const {
  const auto found = records_.find(key);
  if (found == records_.end() || found->second.state().is_null()) return nullptr;
  return &found->second.state();
}

Json& Shelf::edit(const Json& key) {
  Json& record = place(key).state();
  if (record.is_null()) record = Json::object();
  return record;
}

int Shelf::add(Json record) {
  Json& counter = counters_->edit(name_);
  // After id 7 comes 8, even if record 7 was erased.
  int id = counter.value("last", 0) + 1;
  while (find(id)) ++id;  // the counter restarts if its record was damaged
  counter["last"] = id;
  edit(id) = std::move(record);
  return id;
}

void Shelf::erase(const Json& key) {
  // Without this check, a missing key would gain a null record.
  if (find(key)) place(key).state() = nullptr;
}

}  // namespace localserver
