/*
 * Builds the admin requests that need more than a fixed list of fields: a batch of XML files, a
 * new mail template and a mail based on a template. Each method fills a ServerObject and passes it
 * to send() together with its action.
 */
#include "dalcs/AdminDALC.h"

#include <sstream>

#include "model/item/ItemData.h"
#include "model/utility/Conversions.h"

namespace {

// Raw format prints no indentation or line breaks, so there is less text to compress.
ServerObject::Bytes compressed(pugi::xml_node root) {
  std::ostringstream markup;
  root.print(markup, "", pugi::format_raw);
  return Util::compressString(markup.str());
}

// Leaves the key out altogether if the text is empty, so the request carries no empty string for
// it.
void setUnlessEmpty(ServerObject& request, std::string_view key, std::string_view text) {
  if (!text.empty()) request.setString(key, text);
}

}  // namespace

Request AdminDALC::uploadXML(const Documents& documents) {
  std::vector<ServerObject> batch;
  for (const auto& [name, root] : documents) {
    batch.push_back(ServerObject()
                        .setString(EsConstants::XML_NAME, name)
                        .setBytes(EsConstants::XML_DATA, compressed(root)));
  }
  return send(UPLOAD_XML, ServerObject().setObjects(EsConstants::XML_BATCH, std::move(batch)));
}

Request AdminDALC::createMailTemplate(const MailTemplate& mail) {
  ServerObject request;
  request.setInteger(EsConstants::MESSAGE_TYPE, mail.type)
      .setString(EsConstants::MESSAGE_SUBJECT, mail.subject)
      .setString(EsConstants::MESSAGE_TEXT, mail.text)
      .setInteger(EsConstants::MESSAGE_SENDER_ID, mail.senderID);
  setUnlessEmpty(request, EsConstants::MESSAGE_TEMPLATE_TAG, mail.tag);
  setUnlessEmpty(request, EsConstants::MESSAGE_GONOW_URL, mail.link);
  setUnlessEmpty(request, EsConstants::MESSAGE_IMAGE_ASSET, mail.imageAsset);
  return send(CREATE_MAIL_TEMPLATE, std::move(request));
}

// The single recipient is sent as a list with one entry, because the field holds several strings.
Request AdminDALC::sendMailFromTemplate(std::int64_t templateID, const std::string& recipient,
                                        const std::vector<Ref<ItemData>>& items) {
  ServerObject request;
  request.setLong(EsConstants::MESSAGE_TEMPLATE_ID, templateID)
      .setStrings(EsConstants::MESSAGE_RECIPIENT, {recipient});
  return send(SEND_MAIL_FROM_TEMPLATE, ItemData::listToEsObject(request, items));
}
