/*
 * Shows the campaigns written for one channel in a table, with commands to write, open and delete
 * them. The caller brings the channel's words, its icon, the text of a row and the dialog; this
 * component brings the query, the columns and the choice of what is open. Writing a new message
 * and opening a row both set the same state, from which the dialog is rendered. Nothing is sent
 * from here: the Send command only explains why it can't.
 */
import type { LucideIcon } from 'lucide-react'
import { Plus, Send, Trash } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { writeMoment } from '#core/ui/dayText.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { toast } from '#core/ui/toast.tsx'
import { lookOf } from '../parts/campaignLooks.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  type Channel,
  type ChannelCampaign,
  deleteChannelCampaign,
  useChannelCampaigns,
} from './channelCampaigns.ts'
import { plannedFor } from './PlannedFor.tsx'

interface ChannelListProps {
  channel: Channel
  /** "SMS", "push notifications" */
  noun: string
  icon: LucideIcon & Icon
  hint: string
  /** What a campaign says, in a line. */
  textOf: (campaign: ChannelCampaign) => ReactNode
  /**
   * Receives undefined for a new message. It is rendered until it calls close, which clears the
   * opened state.
   */
  dialog: (campaign: ChannelCampaign | undefined, close: () => void) => ReactNode
}

/** What was written for a channel that this system doesn't deliver to. */
export function ChannelList({ channel, noun, icon, hint, textOf, dialog }: ChannelListProps) {
  const { workspaceId, canEdit } = useMarketing()
  const query = useChannelCampaigns(workspaceId, channel)
  // Undefined means no dialog, 'new' an empty one, and a campaign the dialog for that row. Rows
  // can be opened without the right to edit; canEdit governs only the commands.
  const [opened, setOpened] = useState<ChannelCampaign | 'new'>()
  // One sentence for the notice above the table and for the answer to Send, so that both say the
  // same.
  const unsent = `No service for ${noun} is connected, so nothing can be sent yet.`
  // The toolbar button and useCommands share this one object, so label, action and availability
  // can't drift apart. The channel in the id keeps the commands of different channels distinct.
  const create: Command = {
    id: `${channel}.new`,
    label: 'New message',
    icon: Plus,
    available: canEdit,
    run: () => setOpened('new'),
  }
  useCommands([create])
  return (
    <>
      <Notice>
        {unsent} You can write and plan here. Figures will stand beside each campaign once one is.
      </Notice>
      <Toolbar className="justify-end">
        <CommandButton command={create} variant="default" />
      </Toolbar>
      <DataTable
        label="Campaigns"
        rows={query.data}
        query={query}
        fill
        rowId={({ id }) => id}
        onOpen={setOpened}
        columns={[
          {
            id: 'name',
            header: 'Name',
            minWidth: 160,
            sort: ({ name }) => name,
            cell: ({ name }) => name,
          },
          { id: 'text', header: 'Message', minWidth: 240, cell: textOf },
          {
            id: 'status',
            header: 'Status',
            width: 110,
            // Label and tone both come from lookOf, so a badge follows the looks that are defined
            // for campaigns elsewhere.
            cell: ({ status }) => (
              <StatusBadge tone={lookOf(status).tone}>{lookOf(status).label}</StatusBadge>
            ),
          },
          {
            id: 'planned',
            header: 'Planned for',
            width: 160,
            sort: plannedFor,
            // The same function gives the sort value and the text, so the order matches what is
            // shown. A campaign without a planned moment gets a dash.
            cell: (campaign) => (plannedFor(campaign) ? writeMoment(plannedFor(campaign)) : '—'),
          },
          {
            id: 'created',
            header: 'Written',
            width: 110,
            // Sorting uses the timestamp itself, because the relative wording in the cell has no
            // order in time.
            sort: ({ created_at }) => created_at,
            cell: ({ created_at }) => relativeTime(created_at),
          },
        ]}
        rowCommands={({ id, name }) =>
          canEdit
            ? [
                {
                  id: `${channel}.send.${id}`,
                  label: 'Send',
                  icon: Send,
                  // Send is offered but changes nothing: it shows the reason and leaves the
                  // campaign as it is.
                  run: () => void toast.info(unsent),
                },
                {
                  id: `${channel}.remove.${id}`,
                  label: 'Delete',
                  icon: Trash,
                  destructive: true,
                  // Deleting waits for the answer to a question that names the campaign. Anything
                  // but a yes leaves the row alone.
                  run: async () => {
                    const question = { title: `Delete “${name}”?`, confirmLabel: 'Delete' }
                    if (await confirm({ ...question, destructive: true }))
                      await deleteChannelCampaign(id)
                  },
                },
              ]
            : []
        }
        empty={<EmptyState icon={icon} title="Nothing written yet" description={hint} />}
      />
      {opened && dialog(opened === 'new' ? undefined : opened, () => setOpened(undefined))}
    </>
  )
}
