#include "Platform/Texts/UserLanguage.h"

#include <QLocale>

std::string platform::GetUserLanguageName() {
    return QLocale::languageToString(QLocale::system().language()).toStdString();
}
