import { useQuery } from '@tanstack/react-query'
import { BriefcaseBusiness, FileText, Plus, UserRound } from 'lucide-react'
import { useCallback, useEffect } from 'react'
import { useNavigate } from 'react-router'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { SyncChip } from '#core/live/SyncChip.tsx'
import { Button } from '#core/ui/Button.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useFinder } from '#core/ui/finders.ts'
import { readNumber, readObject } from '#lib/read.ts'
import { useJuriva } from './parts/useJuriva.ts'
import { usePaymentReturn } from './patternly/insights/usePaymentReturn.ts'
import { entries } from './records/entries.ts'
import { settings } from './settings/settings.ts'
import { views } from './views.ts'

const waiting = (workspaceId: string | undefined, canRead: boolean) =>
  tableQuery({
    key: ['juriva-waiting', workspaceId ?? null],
    tables: [
      'juriva_matters',
      'juriva_events',
      'juriva_conflicts',
      'juriva_threads',
      'juriva_thread_marks',
    ],
    enabled: Boolean(workspaceId) && canRead,
    read: async () =>
      readObject(await callDatabase('juriva_waiting', { p_workspace_id: workspaceId ?? '' })),
  })

const found = {
  matter: { icon: BriefcaseBusiness, place: 'matter-detail' },
  document: { icon: FileText, place: 'editor' },
  party: { icon: UserRound, place: 'matter-detail' },
} as const

/** A law practice: each matter with its papers, hours and deadlines. */
export default function JurivaContent() {
  usePaymentReturn()
  const { workspaceId, userId, canEdit, isSample } = useJuriva()
  const navigate = useNavigate()
  const open = useCallback((place: string) => void navigate(`/juriva/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'juriva', workspace_id: workspaceId })
  const { data = {} } = useQuery(waiting(workspaceId, canEdit))
  const kept = entries.useAll(isSample ? undefined : workspaceId)
  useEffect(() => {
    if (userId) entries.sendKept(userId)
  }, [userId])
  useFinder({
    group: 'Matters, documents and parties',
    find: async (words) => {
      if (!workspaceId || !canEdit || words.join('').length < 2) return []
      const rows = await callDatabase('juriva_find', {
        p_workspace_id: workspaceId,
        p_words: words,
      })
      return rows.map(({ id, kind, title, detail }, n) => {
        const { icon, place } = found[kind as keyof typeof found]
        return { id: `${id} ${n}`, label: title, detail, icon, run: () => open(`${place}/${id}`) }
      })
    },
  })
  const add: Command = {
    id: 'matter.add',
    label: 'New matter',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    run: () => open('matters/new'),
  }
  useCommands([add])
  return (
    <AppFrame
      app="juriva"
      groups={views}
      settings={settings}
      notices={notices}
      buttons={
        <>
          <SyncChip lists={[{ field: 'entry', list: kept }]} />
          {canEdit && (
            <Button
              variant="outline"
              size="sm"
              aria-label="New document"
              onClick={() => open('editor')}
            >
              <Plus aria-hidden /> <span className="max-sm:hidden">New</span>
            </Button>
          )}
        </>
      }
      badges={{
        calendar: { count: readNumber(data.late, 0), urgent: true },
        conflicts: { count: readNumber(data.conflicts, 0), urgent: true },
        messages: { count: readNumber(data.unread, 0) },
      }}
    />
  )
}
