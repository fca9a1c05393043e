/*
 * Mounts the app frame for one workspace and feeds it views, access checks, notices, settings, key
 * hints and badge counts. The workspace id from `useExamora` drives the counts and both notice
 * hooks, while one `open` callback serves the notices and the "g" keys alike.
 */
import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useGoKeys } from '#core/frame/useGoKeys.ts'
import { type TeamRole, useExamora } from './parts/useExamora.ts'
import { useCounts } from './records/figures.ts'
import { useExamoraResultNotices } from './records/useExamoraResultNotices.ts'
import { settings } from './settings/settings.ts'
import { views } from './views.ts'

/** Behind "g". */
const goPlaces = {
  d: 'dashboard',
  t: 'test-library',
  q: 'question-bank',
  a: 'assessments',
  c: 'candidates',
  p: 'pipeline',
  i: 'invitations',
  r: 'results',
  g: 'grading',
  s: 'settings',
}

/**
 * Takes each label from the view with the same key, or shows the place itself if no view matches.
 * The entry for `d` reads "G then D".
 */
const goKeys = Object.entries(goPlaces).map(([key, place]) => ({
  label: views.flatMap((group) => group.views).find((view) => view.key === place)?.label ?? place,
  keys: `G then ${key.toUpperCase()}`,
}))

/** The assessments of one workspace: its tests, the people who take them, and what their answers came to. */
export default function ExamoraContent() {
  const { workspaceId, reaches } = useExamora()
  const navigate = useNavigate()
  // Keeps its identity as long as `navigate` does, so the hooks that receive it see a stable
  // function.
  const open = useCallback((place: string) => void navigate(`/examora/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'examora', workspace_id: workspaceId })
  // Undefined until the counts arrive, which is why each badge falls back to 0. The invitations
  // badge adds two figures: 3 sent and 2 opened show 5.
  const counts = useCounts(workspaceId).data
  useExamoraResultNotices(workspaceId)
  useGoKeys(goPlaces, open)
  return (
    <AppFrame
      app="examora"
      groups={views}
      may={(right) => reaches(right as TeamRole)}
      notices={notices}
      settings={settings}
      keys={goKeys}
      badges={{
        assessments: { count: counts?.assessments ?? 0 },
        grading: { count: counts?.to_grade ?? 0 },
        invitations: {
          count: (counts?.invitations.sent ?? 0) + (counts?.invitations.opened ?? 0),
        },
        results: { count: counts?.to_review ?? 0 },
      }}
    />
  )
}
