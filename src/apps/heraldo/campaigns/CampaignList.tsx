/*
 * Lists the campaigns of a workspace as a table or as cards, with search, a status filter,
 * commands for each table row and an import from JSON. Campaigns, figures, revenue and the mail
 * state come from separate queries, and the figures are matched to the campaigns by id. Both looks
 * get the same filtered rows. What a row offers depends on canEdit, on its status and, for
 * deleting, on whether it was ever sent.
 */
import { useQuery } from '@tanstack/react-query'
import {
  Archive,
  Copy,
  CopyPlus,
  Download,
  LayoutTemplate,
  Mail,
  Trash,
  Upload,
} from 'lucide-react'
import { useMemo, useRef, useState } from 'react'
import { useFrame } from '#core/frame/useFrame.ts'
import { StatusBadge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import type { Command } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { useListState } from '#core/ui/keptInList.ts'
import { writeFigure } from '#core/ui/notation.ts'
import { Toolbar } from '#core/ui/Page.tsx'
import { runOffered } from '#core/ui/runOffered.ts'
import { SearchField } from '#core/ui/SearchField.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Select } from '#core/ui/Select.tsx'
import { sendRates } from '#lib/marketing/rates.ts'
import { optionsOf } from '#lib/optionsOf.ts'
import { matchesSearch } from '#lib/text.ts'
import { campaignStatuses, lookOf } from '../parts/campaignLooks.ts'
import { MailStateNotice } from '../parts/MailStateNotice.tsx'
import { relativeTime } from '../parts/relativeTime.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  type Campaign,
  type CampaignFigures,
  campaigns,
  changeCampaign,
  figuresOf,
  useMailState,
} from '../records/campaigns.ts'
import { templates } from '../records/content.ts'
import { revenueOf } from '../records/revenue.ts'
import { CampaignCards } from './CampaignCards.tsx'
import { CloneDialog } from './CloneDialog.tsx'
import { duplicateCampaign, exportCampaign, importCampaign } from './campaignFile.ts'

/** Every campaign of the workspace, with what it brought. */
export default function CampaignList() {
  const { workspaceId, canEdit } = useMarketing()
  const { open } = useFrame()
  const { rows, query } = campaigns.useList(workspaceId)
  const { data: figures } = useQuery(figuresOf(workspaceId))
  const { data: mail } = useMailState()
  const [search, setSearch] = useListState('search', '')
  const [status, setStatus] = useListState('status', '')
  const [look, setLook] = useListState<'list' | 'cards'>('look', 'list')
  const { data: revenue } = useQuery(revenueOf(workspaceId))
  // The campaign whose clone dialog is open; undefined keeps it closed.
  const [cloned, setCloned] = useState<Campaign>()
  // Points to the hidden file input, which the Import button clicks to open the file chooser.
  const file = useRef<HTMLInputElement>(null)
  // Kept between renders, so typing in the search does not rebuild the columns; only new figures
  // or a new mail state do. Comparing with false means that opens count as measured while the mail
  // state is still unknown.
  const columns = useMemo(
    () => columnsWith(figures ?? [], mail?.countsOpens !== false),
    [figures, mail],
  )
  // Without a chosen status the archived campaigns stay hidden, even though the option reads "Any
  // status"; choosing that status is the way to see them. The search looks at name, subject and
  // tags, and a row has to pass both tests.
  const shown = rows.filter(
    (row) =>
      (status ? row.status === status : row.status !== 'archived') &&
      matchesSearch(search, [row.name, row.subject, ...row.tags]),
  )

  // Made anew for each row, as labels and availability follow its status. The row id is part of
  // the command id, so the same command on two rows stays distinct.
  const commandsOf = (row: Campaign): Command[] => [
    {
      id: `campaign.duplicate.${row.id}`,
      label: 'Duplicate',
      icon: Copy,
      available: canEdit,
      run: () => duplicateCampaign(row),
    },
    {
      id: `campaign.clone.${row.id}`,
      label: 'Clone…',
      icon: CopyPlus,
      available: canEdit,
      run: () => setCloned(row),
    },
    {
      id: `campaign.template.${row.id}`,
      label: 'Save as template',
      icon: LayoutTemplate,
      available: canEdit,
      // Takes over name, subject and content only. The target, tags and subject test remain with
      // the campaign.
      run: () =>
        templates.add({
          workspace_id: row.workspace_id,
          name: row.name,
          subject: row.subject,
          content: row.content,
        }),
    },
    {
      id: `campaign.export.${row.id}`,
      label: 'Export',
      icon: Download,
      run: () => exportCampaign(row.id),
    },
    {
      id: `campaign.archive.${row.id}`,
      label: row.status === 'archived' ? 'Restore' : 'Archive',
      icon: Archive,
      available: canEdit && !['sending', 'paused', 'scheduled'].includes(row.status),
      // One command works in both directions, and label and action read the same status, so they
      // agree. A campaign that is sending, paused or scheduled has to leave that status before it
      // can be archived.
      run: () => changeCampaign(row.id, row.status === 'archived' ? 'restore' : 'archive'),
    },
    {
      id: `campaign.remove.${row.id}`,
      label: 'Delete',
      icon: Trash,
      destructive: true,
      available: canEdit && !row.sent_at && ['draft', 'archived'].includes(row.status),
      // Offered only for drafts and archived campaigns without a sent_at, so one that went out can
      // be archived but not deleted here. Nothing is removed until the question is confirmed.
      run: async () => {
        const question = { title: `Delete “${row.name}”?`, confirmLabel: 'Delete' }
        if (await confirm({ ...question, destructive: true })) await campaigns.remove(row.id)
      },
    },
  ]

  // Cards are drawn only when there is something to show. Otherwise the table appears even in the
  // cards look, because it is the one that gets the query and the empty state. Its rows stay
  // undefined until the query has data, which keeps loading apart from an empty result. The empty
  // state looks at all rows, not the filtered ones, so a search without hits does not offer a new
  // campaign.
  return (
    <>
      <MailStateNotice />
      <Toolbar>
        <SearchField label="Search campaigns" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Status"
          className="w-40"
          value={status}
          onValueChange={setStatus}
          options={[{ value: '', label: 'Any status' }, ...optionsOf(campaignStatuses)]}
        />
        <SegmentedControl
          label="Show as"
          className="ml-auto"
          value={look}
          onValueChange={setLook}
          options={[
            { value: 'list', label: 'List' },
            { value: 'cards', label: 'Cards' },
          ]}
        />
        {canEdit && (
          <Button variant="outline" onClick={() => file.current?.click()}>
            <Upload aria-hidden /> Import
          </Button>
        )}
        <input
          ref={file}
          type="file"
          accept="application/json,.json"
          hidden
          onChange={async ({ target }) => {
            // Has to be read before the input is cleared, since clearing also empties its list of
            // files. If nothing was chosen this is undefined and no import starts.
            const [chosen] = target.files ?? []
            // Browsers report no change when the same file is chosen again, so without clearing, a
            // corrected file of the same name could not be imported a second time.
            target.value = ''
            if (chosen && workspaceId) void importCampaign(await chosen.text(), workspaceId)
          }}
        />
      </Toolbar>
      {look === 'cards' && shown.length > 0 ? (
        <CampaignCards
          campaigns={shown}
          figures={figures ?? []}
          revenue={revenue}
          countsOpens={mail?.countsOpens !== false}
        />
      ) : (
        <DataTable
          label="Campaigns"
          columns={columns}
          rows={query.data && shown}
          query={query}
          fill
          rowId={({ id }) => id}
          onOpen={({ id }) => open(`campaign/${id}`)}
          rowCommands={commandsOf}
          empty={
            <EmptyState
              icon={Mail}
              title={rows.length > 0 ? 'No campaigns found' : 'No campaigns yet'}
              description={
                rows.length > 0
                  ? undefined
                  : 'A newsletter, an invitation, news for your customers.'
              }
              actionLabel={canEdit && rows.length === 0 ? 'New campaign' : undefined}
              onAction={() => runOffered('campaign.add')}
            />
          }
        />
      )}
      {cloned && <CloneDialog campaign={cloned} onClose={() => setCloned(undefined)} />}
    </>
  )
}

/**
 * Builds the table columns around one lookup by campaign id, which the cells and the sorting
 * share.
 */
function columnsWith(figures: CampaignFigures[], countsOpens: boolean): Column<Campaign>[] {
  const byId = new Map(figures.map((each) => [each.campaign_id, each]))
  // Gives undefined rather than 0 when nothing was delivered or opens are not counted. The cell
  // can then show a dash for an unknown rate and "0%" for a real zero.
  const rate = (id: string, key: 'openRate' | 'clickRate') => {
    const counts = byId.get(id)
    return counts?.delivered && countsOpens ? sendRates(counts)[key] : undefined
  }
  // The column id is also the key of the rate it reads. Sorting uses the bare number and the cell
  // adds the percent sign; as text, "10%" would come before "9%".
  const rateColumn = (id: 'openRate' | 'clickRate', header: string): Column<Campaign> => ({
    id,
    header,
    align: 'right',
    width: 90,
    sort: (row) => rate(row.id, id),
    cell: (row) => (rate(row.id, id) === undefined ? '—' : `${rate(row.id, id)}%`),
  })
  return [
    {
      id: 'name',
      header: 'Name',
      minWidth: 200,
      sort: ({ name }) => name,
      // The subject is added only when it differs from the name, so the same words do not stand
      // there twice. Each sits in its own bdi, so a name written from right to left does not
      // disturb the order of the text beside it.
      cell: ({ name, subject }) => (
        <span title={subject ?? undefined}>
          <bdi>{name}</bdi>
          {subject && subject !== name && (
            <bdi className="ml-2 text-muted-foreground">{subject}</bdi>
          )}
        </span>
      ),
    },
    {
      id: 'status',
      header: 'Status',
      width: 120,
      // Sorts by the stored status, not by the label on the badge, so the order may differ from
      // the alphabet of the labels.
      sort: ({ status }) => status,
      cell: ({ status }) => (
        <StatusBadge tone={lookOf(status).tone}>{lookOf(status).label}</StatusBadge>
      ),
    },
    {
      id: 'sent',
      header: 'Sent',
      align: 'right',
      width: 90,
      // A campaign without figures gives undefined here, not 0, which keeps it apart from one
      // whose count is zero.
      sort: ({ id }) => byId.get(id)?.sent,
      cell: ({ id }) => writeFigure(byId.get(id)?.sent) ?? '—',
    },
    rateColumn('openRate', 'Opened'),
    rateColumn('clickRate', 'Clicked'),
    {
      id: 'updated',
      header: 'Changed',
      width: 110,
      // Sorts by the stored time, as the relative wording in the cell has no useful order of its
      // own.
      sort: ({ updated_at }) => updated_at,
      cell: ({ updated_at }) => relativeTime(updated_at),
    },
  ]
}
