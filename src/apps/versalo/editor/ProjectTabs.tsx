/*
 * Builds a tab for every file of the project that has a translation in this language, and opens
 * that translation on a click. The tab's id is the translation's, not the file's, as the editor's
 * address needs it.
 */
import { useFrame } from '#core/frame/useFrame.ts'
import { files, type Translation, translations } from '../records/files.ts'
import { FileTabs } from './FileTabs.tsx'

/** The files of the same job, in the same language. */
export function ProjectTabs({ translation }: { translation: Translation }) {
  const { open } = useFrame()
  const { workspace_id, project_id, language } = translation
  const { rows: all } = translations.useList(workspace_id)
  const { rows: allFiles } = files.useList(workspace_id)
  const tabs = allFiles.flatMap((file) => {
    const own = all.find((each) => each.file_id === file.id && each.language === language)
    if (file.project_id !== project_id || !own) return []
    const { untranslated, draft, translated, confirmed, locked } = own
    // Locked counts as confirmed. With 5 untranslated, 2 draft, 3 translated, 4 confirmed and 1
    // locked, done is 5, translated_count 8 and segment_count 15.
    const done = confirmed + locked
    return [
      {
        id: own.id,
        original_name: file.original_name,
        segment_count: untranslated + draft + translated + done,
        translated_count: translated + done,
        confirmed_count: done,
      },
    ]
  })
  return (
    <FileTabs
      files={tabs}
      activeFileId={translation.id}
      onSelectFile={(id) => open(`editor/${id}`)}
    />
  )
}
