/*
 * Passes the address to openAddress(); the fallback shows it in a dialog, escaped because dialog
 * text is markup.
 */
#include "ui/dialog/WebPage.h"

#include "model/lang/LangBook.h"
#include "runtime/net/WebRequest.h"
#include "ui/dialog/DialogManager.h"
#include "utility/UntrustedText.h"

void showWebPage(const std::string& url) {
  openAddress(url, [url] {
    DialogManager::showError(LangBook::lookupString("error", "no_browser", Util::escapeHTML(url)));
  });
}
