/*
 * Requests the XML static data; the request has no arguments, so its Sender holds only the action
 * GET_XMLS.
 */
#pragma once

#include "dalcs/DataAccess.h"
#include "es/EsConstants.h"

class XmlDALC : public DALC<XmlDALC, ServerPlugin::XML_DALC> {
 public:
  static constexpr Action GET_XMLS{1, "GET_XMLS"};
  static inline DataAccess access{CLASS_ID};

  static constexpr Sender<> doGetXMLs{GET_XMLS};
};

using XmlDALCEvent = XmlDALC;
