export interface Language {
  /** As every language column holds it. */
  code: string
  name: string
  nativeName: string
  flag: string
}

const flagOf = (country: string) =>
  String.fromCodePoint(...[...country].map((letter) => 0x1f1e6 + letter.charCodeAt(0) - 65))

/** The languages that people translate between, in the order in which they are offered. */
export const languageCatalogue: readonly Language[] = (
  [
    ['en', 'English', 'English', 'GB'],
    ['es', 'Spanish', 'Español', 'ES'],
    ['fr', 'French', 'Français', 'FR'],
    ['de', 'German', 'Deutsch', 'DE'],
    ['it', 'Italian', 'Italiano', 'IT'],
    ['pt', 'Portuguese', 'Português', 'PT'],
    ['ru', 'Russian', 'Русский', 'RU'],
    ['zh', 'Chinese', '中文', 'CN'],
    ['ja', 'Japanese', '日本語', 'JP'],
    ['ko', 'Korean', '한국어', 'KR'],
    ['ar', 'Arabic', 'العربية', 'SA'],
    ['hi', 'Hindi', 'हिन्दी', 'IN'],
    ['tr', 'Turkish', 'Türkçe', 'TR'],
    ['nl', 'Dutch', 'Nederlands', 'NL'],
    ['pl', 'Polish', 'Polski', 'PL'],
    ['vi', 'Vietnamese', 'Tiếng Việt', 'VN'],
    ['th', 'Thai', 'ไทย', 'TH'],
    ['id', 'Indonesian', 'Bahasa Indonesia', 'ID'],
    ['sv', 'Swedish', 'Svenska', 'SE'],
    ['uk', 'Ukrainian', 'Українська', 'UA'],
    ['cs', 'Czech', 'Čeština', 'CZ'],
    ['da', 'Danish', 'Dansk', 'DK'],
    ['fi', 'Finnish', 'Suomi', 'FI'],
    ['el', 'Greek', 'Ελληνικά', 'GR'],
    ['hu', 'Hungarian', 'Magyar', 'HU'],
    ['no', 'Norwegian', 'Norsk', 'NO'],
    ['ro', 'Romanian', 'Română', 'RO'],
    ['sk', 'Slovak', 'Slovenčina', 'SK'],
    ['bg', 'Bulgarian', 'Български', 'BG'],
    ['hr', 'Croatian', 'Hrvatski', 'HR'],
    ['he', 'Hebrew', 'עברית', 'IL'],
    ['ms', 'Malay', 'Bahasa Melayu', 'MY'],
    ['bn', 'Bengali', 'বাংলা', 'BD'],
    ['ta', 'Tamil', 'தமிழ்', 'LK'],
    ['ur', 'Urdu', 'اردو', 'PK'],
    ['fa', 'Persian', 'فارسی', 'IR'],
    ['sw', 'Swahili', 'Kiswahili', 'KE'],
  ] as const
).map(([code, name, nativeName, country]) => ({ code, name, nativeName, flag: flagOf(country) }))

const byCode = new Map(languageCatalogue.map((language) => [language.code, language]))

export const getLanguage = (code: string): Language | undefined => byCode.get(code)
export const getLanguageName = (code: string): string => byCode.get(code)?.name ?? code

/** Other names under which files know a language. */
const otherCodes: Record<string, string> = { nb: 'no', nn: 'no', iw: 'he', in: 'id', cmn: 'zh' }

/** "en-US", "EN" and "en_GB" are English; what the catalogue doesn't know stays as it is written. */
export function languageCode(written: string): string {
  const code = written
    .trim()
    .toLowerCase()
    .split(/[-_@.]/)[0]!
  const own = otherCodes[code] ?? code
  return byCode.has(own) ? own : written.trim()
}

/** Whether a key of a file is the name of a language: "en" and "pt-BR" are, "ui" is not. */
export const namesLanguage = (key: string): boolean =>
  /^[a-z]{2,3}([-_][A-Za-z]{2,4})?$/.test(key) && byCode.has(languageCode(key))

/** The language that a heading names: "de", "German" or "Deutsch". */
export const languageNamed = (heading: string): Language | undefined => {
  const name = heading.trim()
  return languageCatalogue.find(
    (language) =>
      language.code === languageCode(name) ||
      [language.name, language.nativeName].some((own) => own.toLowerCase() === name.toLowerCase()),
  )
}

export const isRightToLeft = (code: string): boolean =>
  ['ar', 'he', 'ur', 'fa'].includes(languageCode(code))
