/** The country that people think of first with a language. Those of many countries get none. */
const countries: Record<string, string> = {
  en: 'GB',
  fa: 'IR',
  ur: 'PK',
  fr: 'FR',
  es: 'ES',
  de: 'DE',
  it: 'IT',
  pt: 'PT',
  nl: 'NL',
  pl: 'PL',
  sv: 'SE',
  no: 'NO',
  da: 'DK',
  fi: 'FI',
  cs: 'CZ',
  el: 'GR',
  hu: 'HU',
  ro: 'RO',
  uk: 'UA',
  ru: 'RU',
  tr: 'TR',
  zh: 'CN',
  'zh-tw': 'TW',
  ja: 'JP',
  ko: 'KR',
  vi: 'VN',
  th: 'TH',
  id: 'ID',
  ms: 'MY',
  tl: 'PH',
  hi: 'IN',
  bn: 'BD',
  am: 'ET',
  ar: 'SA',
  zu: 'ZA',
  af: 'ZA',
  ha: 'NG',
  yo: 'NG',
  sw: 'KE',
}

export function languageFlag(code: string): string | undefined {
  const country = countries[code.toLowerCase()]
  return (
    country &&
    String.fromCodePoint(...[...country].map((letter) => 0x1f1a5 + (letter.codePointAt(0) ?? 0)))
  )
}
