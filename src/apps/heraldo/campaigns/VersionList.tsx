/*
 * Lists the saved versions of a campaign, the highest number first, and lets the reader save
 * another one, go back to one or compare one with the present state. Saving and restoring both
 * wait for onKeep and then call a database function through write, naming the tables that it
 * changes. Comparing needs no further request: the chosen row is kept in state, and VersionDiff
 * sets it beside the campaign that came in as a prop.
 */
import { useQuery } from '@tanstack/react-query'
import { History, RotateCcw, Save } from 'lucide-react'
import { useState } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { plural } from '#lib/text.ts'
import { relativeTime } from '../parts/relativeTime.ts'
import type { Campaign } from '../records/campaigns.ts'

type Version = Row<'heraldo_campaign_versions'>

/**
 * The campaign's id is part of the key, so the lists of two campaigns are not mixed up in the
 * cache. Only the 200 highest version numbers are read; earlier versions can't be picked here.
 */
const versionsOf = (campaignId: string) =>
  tableQuery<Version[]>({
    key: ['heraldo-versions', campaignId],
    tables: ['heraldo_campaign_versions'],
    read: async () =>
      dataOf(
        await supabase
          .from('heraldo_campaign_versions')
          .select()
          .eq('campaign_id', campaignId)
          .order('version_number', { ascending: false })
          .limit(200),
      ) ?? [],
  })

interface VersionListProps {
  campaign: Campaign
  /** Stores what is being written, so that versions hold it too. */
  onKeep?: () => Promise<unknown>
}

/** The saved states of a campaign: to compare with, and to go back to. */
export function VersionList({ campaign, onKeep }: VersionListProps) {
  const query = useQuery(versionsOf(campaign.id))
  // The row being compared; undefined means that the dialog is closed.
  const [compared, setCompared] = useState<Version>()
  const save = async () => {
    // The database function receives nothing but the campaign's id and can't know of text that is
    // still being edited, so that text has to be stored before the call. If onKeep rejects, no
    // version is saved.
    await onKeep?.()
    await write({
      run: () => callDatabase('heraldo_save_version', { p_campaign_id: campaign.id }),
      changes: ['heraldo_campaign_versions'],
      success: 'Version saved',
    })
  }
  const restore = async (version: Version) => {
    const agreed = await confirm({
      title: `Go back to v${version.version_number}?`,
      description: 'What stands there now is saved as a version first.',
      confirmLabel: 'Go back',
    })
    // Declining ends here, before onKeep, so a cancelled restore stores nothing at all.
    if (!agreed) return
    // The question promises that the present state is saved as a version. Storing the pending
    // edits first lets them be part of that state instead of being lost.
    await onKeep?.()
    await write({
      // Both tables are named because the campaign gets its former content back while its present
      // state is added as a version.
      run: () => callDatabase('heraldo_restore_version', { p_version_id: version.id }),
      changes: ['heraldo_campaigns', 'heraldo_campaign_versions'],
      // The number comes from the result of the database function, not from the row that was
      // clicked.
      success: (number) => `Restored to v${number}`,
    })
  }
  return (
    <section aria-label="Versions" className="flex flex-col gap-3">
      <Button variant="outline" className="w-fit" onClick={save}>
        <Save aria-hidden /> Save a version
      </Button>
      <QueryView
        query={query}
        empty={
          <EmptyHint
            icon={History}
            title="No versions yet"
            hint="Save one before a larger change, and you can always go back."
          />
        }
      >
        {(versions) => (
          <Card className="divide-y p-0">
            {versions.map((version) => (
              <div key={version.id} className="flex items-center gap-2 px-4 py-2">
                <span className="min-w-0 flex-1 truncate">
                  <b>v{version.version_number}</b> {version.change_summary}
                  <span className="ml-2 text-muted-foreground text-xs">
                    {relativeTime(version.created_at)}
                  </span>
                </span>
                <Button variant="ghost" size="sm" onClick={() => setCompared(version)}>
                  Compare
                </Button>
                <Button variant="ghost" size="sm" onClick={() => restore(version)}>
                  <RotateCcw aria-hidden /> Restore
                </Button>
              </div>
            ))}
          </Card>
        )}
      </QueryView>
      {compared && (
        <VersionDiff older={compared} newer={campaign} onClose={() => setCompared(undefined)} />
      )}
    </section>
  )
}

/**
 * Only these four fields are compared. A campaign that differs just in its audience or its tags is
 * reported as having no differences.
 */
const fields = ['name', 'subject', 'preheader', 'content'] as const

interface VersionDiffProps {
  older: Version
  newer: Campaign
  onClose: () => void
}

/**
 * Sets a saved version on the left against the campaign on the right and shows only the fields
 * that differ. It is mounted while a version is chosen, so its dialog is open from the start and
 * closing it means clearing that choice.
 */
function VersionDiff({ older, newer, onClose }: VersionDiffProps) {
  // Makes one text of any value, for comparing as well as for display. Null, undefined and an
  // empty string all become a dash, so a subject that went from null to empty doesn't count as
  // changed. Strings keep their JSON quotes.
  const text = (value: unknown) => (value ? JSON.stringify(value, null, 2) : '—')
  // Texts are compared because content is an object, and two objects with equal data are still
  // unequal to !==. The order of keys matters in such a text.
  const changed = fields.filter((field) => text(older[field]) !== text(newer[field]))
  return (
    <Dialog
      open
      onOpenChange={onClose}
      size="xl"
      title={`v${older.version_number} → now`}
      description={`${plural(changed.length, 'field')} changed`}
    >
      <DialogBody className="pb-5">
        {changed.length === 0 && <p>No differences found</p>}
        {changed.map((field) => (
          <section key={field}>
            <h3 className="mb-1 font-medium">{field}</h3>
            <div className="grid grid-cols-2 gap-3">
              {[
                {
                  side: `v${older.version_number}`,
                  value: older[field],
                  tint: 'bg-destructive-tint',
                },
                { side: 'Now', value: newer[field], tint: 'bg-success-tint' },
              ].map(({ side, value, tint }) => (
                <div key={side}>
                  <p className="text-muted-foreground text-xs">{side}</p>
                  <pre className={`max-h-72 overflow-auto rounded-md p-2 text-xs ${tint}`}>
                    {text(value)}
                  </pre>
                </div>
              ))}
            </div>
          </section>
        ))}
      </DialogBody>
    </Dialog>
  )
}
