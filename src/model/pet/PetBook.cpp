/*
 * Fills the catalogue from the "pet" elements of PetBook.xml.
 */
#include "model/pet/PetBook.h"

void PetBook::init() { build(XMLReader::elements(XMLBook::needXML("PetBook.xml"), "pets", "pet")); }
