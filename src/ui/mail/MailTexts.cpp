#include "ui/mail/MailTexts.h"

#include "model/mail/InboxMessageData.h"
#include "runtime/core/Numbers.h"
#include "runtime/display/TextField.h"
#include "utility/Dates.h"
#include "utility/ForeignText.h"
#include "utility/Format.h"

namespace {

bool fits(const TextField& field) {
  return field.lineCount() <= 1 && field.textWidth() <= field.width();
}

}  // namespace

void MailTexts::writeLine(TextField& field, std::string_view text) {
  field.setText(text);
  for (int count = Util::countCharacters(text); !fits(field) && count > 0;) {
    count = std::min(count - 1, toInt(count * field.width() / field.textWidth()));
    field.setText(Util::firstCharacters(text, count) + "…");
  }
}

void MailTexts::writeHtmlLine(TextField& field, std::string_view html) {
  constexpr std::size_t longest = 2000;
  const double size = field.format().size;
  field.setHtmlText(html.substr(0, longest));
  field.setTextSize(size);
  if (!fits(field)) writeLine(field, Util::plainLine(html, 200));
}

std::string MailTexts::age(const InboxMessageData& message) {
  if (std::isnan(message.dateSent)) return "";
  return Util::timeFormatShort(
      std::max(0.0, std::trunc((Util::dateToNumber() - message.dateSent) / 1000)));
}
