#include "ui/mail/MailTexts.h"

#include "model/mail/InboxMessageData.h"
#include "runtime/display/TextField.h"
#include "ui/utility/OneLine.h"
#include "utility/Dates.h"
#include "utility/Format.h"
#include "utility/UntrustedText.h"

void MailTexts::writeHtmlLine(TextField& field, std::string_view html) {
  // Don't lay out huge texts. They don't fit into the line, so they are written as plain text
  // below.
  constexpr std::size_t maxBytes = 2000;
  const double size = field.format().size;
  field.setHtmlText(html.substr(0, maxBytes));
  field.setTextSize(size);  // the markup may have changed it
  if (Util::fitsOneLine(field)) return;

  constexpr int maxCharacters = 200;
  Util::writeLine(field, Util::plainLine(html, maxCharacters));
}

std::string MailTexts::age(const InboxMessageData& message) {
  if (std::isnan(message.dateSent)) return "";

  const double seconds = std::trunc((Util::dateToNumber() - message.dateSent) / 1000);
  return Util::timeFormatShort(std::max(0.0, seconds));
}
