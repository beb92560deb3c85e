#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class XmlDALC : public DALC<XmlDALC> {
 public:
  static constexpr DALCAction GET_XMLS{1, "GET_XMLS"};
  static inline DataAccess access{ServerPlugin::XML_DALC};

  static constexpr Sender<> doGetXMLs{GET_XMLS};
};

using XmlDALCEvent = XmlDALC;
