import { useQuery } from '@tanstack/react-query'
import { BookmarkPlus, History } from 'lucide-react'
import { useState } from 'react'
import { useLiveRows } from '#core/data/liveRows.ts'
import { usePeople } from '#core/talk/usePeople.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { formatEventTime } from '#core/ui/eventTime.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useOpenDocument } from '../../frame/openDocument.ts'
import type { OverlayProps } from '../../frame/panels.ts'
import { SidePanel } from '../../frame/SidePanel.tsx'
import { keepVersion, type ScrivanaVersion, versionList } from '../../records/versions.ts'
import { VersionDialog } from './VersionDialog.tsx'

/** Every state of the document that was kept, the newest first. */
export default function VersionHistoryPanel({ onClose }: OverlayProps) {
  const { document, content, canEdit } = useOpenDocument()
  const query = useQuery(versionList(document.id))
  useLiveRows(['scrivana_versions'], 'document_id', document.id)
  const nameOf = usePeople((query.data ?? []).map(({ created_by }) => created_by))
  const [opened, setOpened] = useState<ScrivanaVersion>()
  const keep = async () => {
    const number = await keepVersion(document.id, content(), 'Saved by hand')
    toast.success(`Version ${number} saved`)
  }
  const now = new Date()
  return (
    <SidePanel
      title="Version History"
      extra={
        canEdit && (
          <IconButton icon={BookmarkPlus} size="icon-sm" label="Save this version" onClick={keep} />
        )
      }
      onClose={onClose}
      className="w-72"
    >
      <QueryView query={query} failure="The versions could not be loaded.">
        {(versions) =>
          versions.length === 0 ? (
            <EmptyHint
              icon={History}
              title="No versions yet"
              hint="While you write, a version is kept every few minutes."
            />
          ) : (
            <ul className="flex flex-col gap-0.5">
              {versions.map((version) => {
                const { absolute, relative } = formatEventTime(version.created_at, now)
                return (
                  <li key={version.id}>
                    <button
                      type="button"
                      title={absolute}
                      onClick={() => setOpened(version)}
                      className="w-full rounded-md px-2 py-1.5 text-left hover:bg-accent"
                    >
                      <span className="flex justify-between gap-2">
                        <span className="font-medium">Version {version.version_number}</span>
                        <span className="text-muted-foreground text-xs">{relative}</span>
                      </span>
                      <span className="block truncate text-muted-foreground text-xs">
                        {nameOf(version.created_by).name}
                        {version.change_summary && ` · ${version.change_summary}`}
                      </span>
                    </button>
                  </li>
                )
              })}
            </ul>
          )
        }
      </QueryView>
      {opened && <VersionDialog version={opened} onClose={() => setOpened(undefined)} />}
    </SidePanel>
  )
}
