/*
 * Lets the user move between the translations of one file. Choosing a language opens the editor at
 * that translation's address, so the switch keeps no selection of its own.
 */
import { useFrame } from '#core/frame/useFrame.ts'
import { Select } from '#core/ui/Select.tsx'
import { getLanguageName } from '#lib/localisation/languages.ts'
import { type Translation, translations } from '../records/files.ts'

/** The languages into which the file is translated. */
export function LanguageSwitch({ translation }: { translation: Translation }) {
  const { open } = useFrame()
  const { rows } = translations.useList(translation.workspace_id)
  // The list covers the whole workspace and is narrowed to the file. With fewer than two matches,
  // also while the rows are not there yet, the plain language name stands in place of the select.
  const own = rows.filter(({ file_id }) => file_id === translation.file_id)
  if (own.length < 2) {
    return (
      <span className="px-1 text-muted-foreground">{getLanguageName(translation.language)}</span>
    )
  }
  return (
    <Select
      size="sm"
      aria-label="Language"
      className="w-32"
      value={translation.id}
      onValueChange={(id) => open(`editor/${id}`)}
      options={own.map(({ id, language }) => ({ value: id, label: getLanguageName(language) }))}
    />
  )
}
