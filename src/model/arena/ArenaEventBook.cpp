/*
 * Fills the catalogue of arena events from the "event" elements of ArenaEventBook.xml.
 */
#include "model/arena/ArenaEventBook.h"

using namespace XMLReader;

void ArenaEventBook::init() {
  build(elements(XMLBook::getXML("ArenaEventBook.xml"), "events", "event"));
}
