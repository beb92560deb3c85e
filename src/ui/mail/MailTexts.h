#pragma once

#include <string>
#include <string_view>

class TextField;
struct InboxMessageData;

namespace MailTexts {

// As Util::writeLine, for markup.
void writeHtmlLine(TextField& field, std::string_view html);

std::string age(const InboxMessageData& message);  // 3 Days; empty without a date

}  // namespace MailTexts
