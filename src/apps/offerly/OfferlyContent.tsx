/*
 * Fills the shared frame with the app's views, settings, notices and the note on unsaved sections.
 * It also sends off kept drafts once the workspace and the user are known.
 */
import { useCallback, useEffect } from 'react'
import { useNavigate } from 'react-router'
import { AppFrame } from '#core/frame/AppFrame.tsx'
import { recordNotices, useNotices } from '#core/frame/notices/useNotices.ts'
import { UnsavedSections } from './editor/UnsavedSections.tsx'
import { useOfferly } from './parts/useOfferly.ts'
import { sendDrafts } from './records/sectionText.ts'
import { settings } from './settings/settings.ts'
import { views } from './views.ts'

/** A workspace's sales pages, the links that open them, and what is read. */
export default function OfferlyContent() {
  const { workspaceId, userId } = useOfferly()
  const navigate = useNavigate()
  // Kept stable between renders because it is handed to `useNotices`. The place `links` leads to
  // `/offerly/links`.
  const open = useCallback((place: string) => void navigate(`/offerly/${place}`), [navigate])
  const notices = useNotices(recordNotices, open, { app: 'offerly', workspace_id: workspaceId })
  // Runs again when the workspace or the user changes, and nothing on the screen waits for it.
  useEffect(() => {
    if (workspaceId && userId) void sendDrafts(workspaceId, userId)
  }, [workspaceId, userId])
  return (
    <AppFrame
      app="offerly"
      groups={views}
      settings={settings}
      notices={notices}
      buttons={<UnsavedSections />}
    />
  )
}
