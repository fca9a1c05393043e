/*
 * Draws the frame of the Inquira app and feeds it what holds on all its screens: live answers of
 * the workspace, notices, settings and a chip for the list of forms. The forms from useForms serve
 * twice, as the list behind that chip and as what the finder searches. Notices and finder results
 * both go through the same open function, so paths inside the app are written without its prefix.
 */
import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { useLiveRows } from '#core/data/liveRows.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { useFinder } from '#core/ui/finders.ts'
import { questionSearchText, readQuestions } from '#lib/forms/form.ts'
import { matchesSearch } from '#lib/text.ts'
import { settings } from './appSettings/appSettings.ts'
import { useInquira } from './parts/useInquira.ts'
import { useForms } from './records/forms.ts'
import { views } from './views.ts'

/** The forms of one author, and those that colleagues share. */
export default function InquiraContent() {
  const { workspaceId } = useInquira()
  const { list, forms } = useForms()
  // Answers come from outside, whichever screen is open.
  useLiveRows(['inquira_responses'], 'workspace_id', workspaceId)
  const navigate = useNavigate()
  // Takes a path below the app's own: 'forms/a1' leads to /inquira/forms/a1, so a leading slash
  // would be doubled.
  const open = useCallback((place: string) => void navigate(`/inquira/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'inquira', workspace_id: workspaceId })
  useFinder({
    group: 'Forms',
    // Each word has to match, though different words may match in different places, one in the
    // title and another in a question. At most eight forms come back, in the order of the list.
    find: async (words) =>
      forms
        .filter(({ title, description, questions }) =>
          words.every((word) =>
            matchesSearch(word, [
              title,
              description,
              ...readQuestions(questions).map(questionSearchText),
            ]),
          ),
        )
        .slice(0, 8)
        .map(({ id, title }) => ({ id, label: title, run: () => open(`forms/${id}`) })),
  })
  return (
    <AppFrame
      app="inquira"
      groups={views}
      notices={notices}
      settings={settings}
      buttons={<SyncChip lists={[{ field: 'form', list }]} />}
    />
  )
}
