/*
 * Loads the gauntlet events from the event elements in PvPEventBook.xml.
 */
#include "model/pvp/PvPEventBook.h"

using namespace XMLReader;

void PvPEventBook::init() {
  build(elements(XMLBook::getXML("PvPEventBook.xml"), "events", "event"));
}
