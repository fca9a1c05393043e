import { useCallback } from 'react'
import { useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { useOfferly } from './parts/useOfferly.ts'
import { settings } from './settings/settings.ts'
import { views } from './views.ts'

/** A workspace's sales pages, the links that open them, and what is read. */
export default function OfferlyContent() {
  const { workspaceId } = useOfferly()
  const navigate = useNavigate()
  const open = useCallback((place: string) => void navigate(`/offerly/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'offerly', workspace_id: workspaceId })
  return <AppFrame app="offerly" groups={views} settings={settings} notices={notices} />
}
