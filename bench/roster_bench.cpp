/*
 * Times opening the roster popup, changing its tabs and scrolling through its pets. LargeRoster
 * first enlarges the pet book with copies of existing entries, rebuilds the books that depend on
 * it and then gives the player pets and shards. Each benchmark builds its own LargeRoster before
 * its loop, so this preparation isn't timed.
 */
#include <benchmark/benchmark.h>

#include "bench/Measures.h"
#include "model/character/Character.h"
#include "model/item/ShardBook.h"
#include "model/pet/PetBook.h"
#include "model/xml/XMLBook.h"
#include "runtime/core/Loop.h"
#include "tools/Driver.h"
#include "ui/dialog/DialogManager.h"
#include "ui/drosks/DroskansPopup.h"

// Measures the roster of a game with 500 pets. The player owns 400 of them and has shards for every
// pet. The times don't include drawing.

namespace {

constexpr int PETS = 500;

struct LargeRoster {
  LargeRoster() {
    game.login("veteran");
    pugi::xml_document book;
    // Works on a copy, so the server's own document stays as it is.
    pugi::xml_node list = book.append_copy(game.server().data.root("PetBook.xml")).child("pets");
    const int first = PetBook::size();
    pugi::xml_node original = list.first_child();
    // Each round appends a node before moving on, so next_sibling() never runs out. With 60
    // originals, the 61st copy is made from the first copy.
    for (int id = first; id <= PETS; ++id, original = original.next_sibling())
      list.append_copy(original).attribute("id") = id;
    // The new XML must be in place before the books are initialized, and the lookups below need
    // the new ids.
    XMLBook::addXML("PetBook.xml", std::move(book));
    PetBook::init();
    ShardBook::init();
    Character& player = *Character::current();
    for (int id = first; id <= PETS; ++id) {
      player.inventory().insertItem(ShardBook::lookup(id), id % 90);
      // Skips every fifth id: 401 to 404 are added, but 405 isn't.
      if (id % 5) player.addPet(make<PetData>(PetBook::lookup(id), PetState{.uid = 1000 + id}));
    }
  }

  static Ref<DroskansPopup> open() {
    const auto roster = make<DroskansPopup>();
    DialogManager::showDialog(roster);
    Loop::step(FRAME);
    return roster;
  }

  // As a member, the game is constructed before the constructor's body, which logs in through it.
  Driver game;
};

void rosterOpens(benchmark::State& state) {
  LargeRoster large;
  for (auto _ : state) large.open()->remove();
}

void rosterChangesTab(benchmark::State& state) {
  LargeRoster large;
  const Ref<DroskansPopup> roster = large.open();
  for (auto _ : state) {
    // Cycles through seven tabs, so index 6 is followed by 0.
    roster->selectTab((roster->selectedTabIndex() + 1) % 7);
    Loop::step(FRAME);
  }
}

// Scrolls to a new row in every frame.
void rosterScrolls(benchmark::State& state) {
  LargeRoster large;
  const Ref<DroskansPopup> roster = large.open();
  const PetList& pets = roster->droskPanel().ownedPets();
  std::size_t next = 0;
  for (auto _ : state) {
    // The first iteration reveals index 2. In a list of 400, index 398 is followed by 0.
    next += 2;  // each row shows two pets
    if (next >= pets.size()) {
      next = 0;
      roster->selectTab(0);  // scrolls back to the top
    }
    roster->droskPanel().revealTile(pets[next]->petID());
    Loop::step(FRAME);
  }
}

BENCHMARK(rosterOpens)->Unit(benchmark::kMillisecond);
BENCHMARK(rosterChangesTab)->Unit(benchmark::kMillisecond);
BENCHMARK(rosterScrolls)->Unit(benchmark::kMillisecond);

}  // namespace
