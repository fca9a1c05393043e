/*
 * Keeps snapshots of an email preview for a campaign and lists them with a short summary. Saving
 * joins what the preview shows now with the ids of the campaign and its workspace, and the list
 * then reads the rows back by campaign. Clicking a row puts it into opened, which shows its stored
 * HTML in a frame. Saving and deleting need canEdit, while looking at a preview doesn't.
 */
import { Camera, Moon, Trash } from 'lucide-react'
import { useState } from 'react'
import type { NewRow, Row } from '#core/data/client.ts'
import { defineRecords } from '#core/data/records.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { writeMoment } from '#core/ui/notation.ts'
import { previewClients, previewDevices } from '#lib/marketing/emailPreview.ts'
import { sum } from '#lib/number.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import type { Campaign } from '../records/campaigns.ts'

/**
 * Scoped by campaign, so useList takes a campaign id here and not a workspace id. With 50 rows at
 * most, the count, the devices and the average score describe the newest 50 previews.
 */
const previews = defineRecords({
  table: 'heraldo_previews',
  key: 'heraldo-previews',
  scope: 'campaign_id',
  order: [['created_at', 'desc']],
  atMost: 50,
  messages: { added: 'Preview saved', removed: 'Preview deleted' },
})

interface SavedPreviewsProps {
  /**
   * Supplies the two ids that shown leaves out by its type, so a caller can't pass a preview that
   * belongs elsewhere.
   */
  campaign: Campaign
  /** What the preview shows now. */
  shown: Omit<NewRow<'heraldo_previews'>, 'campaign_id' | 'workspace_id'>
}

/** Previews that were kept, to show a colleague or to compare with later. */
export function SavedPreviews({ campaign, shown }: SavedPreviewsProps) {
  const { canEdit } = useMarketing()
  const { rows } = previews.useList(campaign.id)
  // Holds the row itself and not its id, so an open preview stays as it was when clicked, even if
  // the list reloads or the row is deleted meanwhile.
  const [opened, setOpened] = useState<Row<'heraldo_previews'>>()
  // Counts different devices, not rows: three previews on two devices give 2.
  const devices = new Set(rows.map(({ device }) => device)).size
  // Dividing by 1 when there are no rows gives 0 instead of NaN. Scores of 80, 90 and 95 add up to
  // 265, which over 3 is 88.33 and shows as 88.
  const average = Math.round(sum(rows.map((row) => row.accessibility_score)) / (rows.length || 1))
  return (
    <div className="flex flex-col gap-2">
      {canEdit && (
        <Button
          variant="outline"
          size="sm"
          className="w-fit"
          onClick={() =>
            previews.add({
              ...shown,
              campaign_id: campaign.id,
              workspace_id: campaign.workspace_id,
            })
          }
        >
          <Camera aria-hidden /> Save preview
        </Button>
      )}
      {rows.length > 0 && (
        <p className="text-muted-foreground text-xs">
          {rows.length} saved · {devices} of {Object.keys(previewDevices).length} devices · average
          score {average}
        </p>
      )}
      <ul className="divide-y">
        {rows.map((row) => (
          <li key={row.id} className="flex items-center gap-2 py-1">
            <button
              type="button"
              className="flex min-w-0 flex-1 items-center gap-2 text-left hover:underline"
              onClick={() => setOpened(row)}
            >
              {previewDevices[row.device]?.label ?? row.device}
              <Badge>{(previewClients[row.client] ?? previewClients.gmail)?.label}</Badge>
              {row.dark_mode && <Moon aria-label="Dark" className="size-3.5" />}
              <span className="text-muted-foreground text-xs">
                Score: {row.accessibility_score} · {writeMoment(row.created_at)}
              </span>
            </button>
            {canEdit && (
              <IconButton
                icon={Trash}
                label="Delete"
                variant="ghost"
                size="icon-sm"
                onClick={() => previews.remove(row.id)}
              />
            )}
          </li>
        ))}
      </ul>
      {opened && (
        <Dialog open onOpenChange={() => setOpened(undefined)} size="lg" title="Saved preview">
          <DialogBody className="pb-5">
            <iframe
              title="Saved preview"
              sandbox=""
              srcDoc={opened.html_snapshot}
              className="h-[65vh] w-full rounded-lg border bg-white"
            />
          </DialogBody>
        </Dialog>
      )}
    </div>
  )
}
