/*
 * Sets up the contracts app around the shared frame: navigation, notices, shortcuts, finders and
 * the counts shown as badges. Notices, digit keys, finders and the command for a new contract all
 * go through the same `open`, which turns a place within the app into a route.
 */
import { Plus } from 'lucide-react'
import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { digitKeys, useDigitKeys } from '#core/frame/useDigitKeys.ts'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { useContractFinders } from './frame/useContractFinders.ts'
import { viewKeys } from './frame/viewKeys.ts'
import { usePactora } from './parts/usePactora.ts'
import { useContractSidebarCounts } from './records/counts.ts'
import { settings } from './settings/settings.ts'
import { views } from './views.ts'

/** The contracts of one workspace, from the first draft to the last day. */
export default function PactoraContent() {
  const { workspaceId, canEdit } = usePactora()
  const navigate = useNavigate()
  // Takes a place without a leading slash: 'contracts/new' leads to '/pactora/contracts/new'.
  // Memoized, so the hooks that receive it get the same function from one render to the next.
  const open = useCallback((place: string) => void navigate(`/pactora/${place}`), [navigate])
  const { counts } = useContractSidebarCounts(workspaceId)
  const notices = useNotices(recordNotices, open, { app: 'pactora', workspace_id: workspaceId })
  useDigitKeys(viewKeys, open)
  useContractFinders(workspaceId, open)

  const add: Command = {
    id: 'contract.add',
    label: 'New Contract',
    icon: Plus,
    shortcut: '⌘N',
    available: canEdit && Boolean(workspaceId),
    run: () => open('contracts/new'),
  }
  useCommands([add])
  // Approvals count everything pending but turn urgent only if some are the user's own: four
  // pending with `mine` at 0 show a plain 4.
  return (
    <AppFrame
      app="pactora"
      groups={views}
      settings={settings}
      notices={notices}
      keys={digitKeys(viewKeys)}
      badges={{
        approvals: { count: counts.pendingApprovals, urgent: counts.mine > 0 },
        obligations: { count: counts.overdueObligations, urgent: true },
        renewals: { count: counts.expiringSoon },
      }}
    />
  )
}
