import { useNavigate } from 'react-router'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useWorkstepApp } from '../parts/WorkstepAppProvider.tsx'

/** What the reader has to hear of, newest first, as it arrives. */
export function useInbox() {
  const { openTask } = useWorkstepApp()
  const navigate = useNavigate()
  const open = (place: string) => {
    // A task opens beside the inbox.
    const [, projectId, id] = /^project\/(.+)\?task=(.+)$/.exec(place) ?? []
    if (projectId && id) openTask({ id, projectId })
    else navigate(`/workstep/${place}`)
  }
  const inbox = useNotices(recordNotices, open, { app: 'workstep' })
  const unread = inbox.notices.data?.filter(({ isRead }) => !isRead).length ?? 0
  return { ...inbox, unread }
}
