/**
 * Parses a text table of language codes and names into a list once, when the module loads. A
 * lookup by code falls back on an entry made from the code itself, so callers get a usable option
 * for a language outside the table. The pick by browser preference takes its candidates from the
 * caller, not from the table.
 */
export interface LanguageOption {
  code: string
  name: string
  nativeName: string
  isRTL: boolean
}

const table = `en English English
ar Arabic العربية
fa Persian فارسی
ur Urdu اردو
fr French Français
es Spanish Español
de German Deutsch
it Italian Italiano
pt Portuguese Português
nl Dutch Nederlands
pl Polish Polski
sv Swedish Svenska
no Norwegian Norsk
da Danish Dansk
fi Finnish Suomi
cs Czech Čeština
el Greek Ελληνικά
hu Hungarian Magyar
ro Romanian Română
uk Ukrainian Українська
ru Russian Русский
tr Turkish Türkçe
zh Chinese_Simplified 简体中文
zh-TW Chinese_Traditional 繁體中文
ja Japanese 日本語
ko Korean 한국어
vi Vietnamese Tiếng_Việt
th Thai ไทย
id Indonesian Bahasa_Indonesia
ms Malay Bahasa_Melayu
tl Filipino Filipino
hi Hindi हिन्दी
bn Bengali বাংলা
ta Tamil தமிழ்
te Telugu తెలుగు
mr Marathi मराठी
gu Gujarati ગુજરાતી
pa Punjabi ਪੰਜਾਬੀ
sw Swahili Kiswahili
am Amharic አማርኛ
ha Hausa Hausa
yo Yoruba Yorùbá
zu Zulu isiZulu
af Afrikaans Afrikaans`

const rightToLeft = ['ar', 'fa', 'ur']
/**
 * Compares the whole code in any case: "AR" counts, "ar-EG" doesn't.
 */
export const isRightToLeft = (code: string): boolean => rightToLeft.includes(code.toLowerCase())

export const languages: readonly LanguageOption[] = table.split('\n').map((line) => {
  // Spaces part the three columns, so an underscore stands for a space within a name:
  // "Chinese_Simplified" becomes "Chinese Simplified".
  const [code = '', name = '', nativeName = ''] = line
    .split(' ')
    .map((part) => part.replaceAll('_', ' '))
  return { code, name, nativeName, isRTL: isRightToLeft(code) }
})

export const languageOf = (code: string): LanguageOption =>
  languages.find((each) => each.code === code) ?? {
    code,
    name: code,
    nativeName: code,
    isRTL: isRightToLeft(code),
  }

/** The language among these that a browser asks for first. */
export const preferred = (
  codes: readonly string[],
  wanted: readonly string[],
): string | undefined =>
  wanted
    .flatMap((tag) => [tag, tag.split('-')[0]!])
    .map((tag) => codes.find((code) => code.toLowerCase() === tag.toLowerCase()))
    .find((code) => code !== undefined)
