/*
 * Shows a language by flag and name, alone or as a pair, and turns the catalogue into combobox
 * options once, when the module loads. The options carry the native name and the code as keywords,
 * and show the native name beside the name where the two differ.
 */
import { Flag } from '#core/ui/Flag.tsx'
import { getLanguage, getLanguageName, languageCatalogue } from '#lib/localisation/languages.ts'

export function LanguageName({ code }: { code: string }) {
  // Where no flag is found for a code, the name stands alone.
  const flag = getLanguage(code)?.flag
  return (
    <span className="inline-flex min-w-0 items-center gap-1.5">
      {flag && <Flag>{flag}</Flag>}
      <span className="truncate">{getLanguageName(code)}</span>
    </span>
  )
}

export const LanguagePair = ({ source, target }: { source: string; target: string }) => (
  <span className="inline-flex min-w-0 items-center gap-1.5">
    <LanguageName code={source} />
    →
    <LanguageName code={target} />
  </span>
)

/** For `Combobox`. */
export const languageOptions = languageCatalogue.map(({ code, name, nativeName, flag }) => ({
  value: code,
  text: name,
  keywords: `${nativeName} ${code}`,
  icon: <Flag>{flag}</Flag>,
  detail: nativeName === name ? undefined : nativeName,
}))
