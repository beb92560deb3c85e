#include "ui/mail/MailTexts.h"

#include "model/mail/InboxMessageData.h"
#include "runtime/display/TextField.h"
#include "ui/utility/OneLine.h"
#include "utility/Dates.h"
#include "utility/Format.h"
#include "utility/UntrustedText.h"

void MailTexts::writeHtmlLine(TextField& field, std::string_view html) {
  constexpr std::size_t longest = 2000;
  const double size = field.format().size;
  field.setHtmlText(html.substr(0, longest));
  field.setTextSize(size);
  if (!Util::fitsOneLine(field)) Util::writeLine(field, Util::plainLine(html, 200));
}

std::string MailTexts::age(const InboxMessageData& message) {
  if (std::isnan(message.dateSent)) return "";
  return Util::timeFormatShort(
      std::max(0.0, std::trunc((Util::dateToNumber() - message.dateSent) / 1000)));
}
