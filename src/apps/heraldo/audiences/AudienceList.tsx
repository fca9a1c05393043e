/*
 * Shows the audiences of a workspace in an editable register and, below it, which pairs of them
 * share readers. The register works from its own definition, while the overlap combines two
 * sources: the audience rows and the shared readers that a database function returns.
 * audienceOverlap turns both into pairs, which feed a diagram and a list. The section is left out
 * when there are no pairs.
 */
import { useQuery } from '@tanstack/react-query'
import { Users } from 'lucide-react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { RegisterView } from '#core/registers/RegisterView.tsx'
import { defineRegister } from '#core/registers/register.ts'
import { Card } from '#core/ui/Card.tsx'
import { counted } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { useMarketing } from '../parts/useMarketing.ts'
import { type Audience, audiences } from '../records/audiences.ts'
import { OverlapBadge, OverlapVenn } from './OverlapVenn.tsx'
import { audienceOverlap } from './overlap.ts'

/**
 * The reader count is marked form: false because it is shown as a column and not typed in by
 * anyone.
 */
const register = defineRegister<Audience>({
  id: 'audience',
  noun: 'audience',
  icon: Users,
  hint: 'Lists that people join: customers, guests, friends of the house. Choose readers and add them.',
  records: audiences,
  removal: 'The readers themselves stay.',
  fields: [
    { key: 'name', label: 'Name', required: true },
    { key: 'description', label: 'Description', kind: 'long' },
    {
      key: 'double_optin',
      label: 'Ask readers to confirm',
      kind: 'flag',
      help: 'Whoever is added gets an email first, and belongs to it only after pressing the link.',
      width: 170,
    },
    {
      key: 'subscriber_count',
      label: 'Readers',
      kind: 'number',
      form: false,
      width: 100,
    },
  ],
})

/**
 * Depends on the membership table, so refreshing that table also brings the overlap up to date.
 * The query stays disabled until a workspace is known, and the id in the key keeps the results of
 * workspaces apart.
 */
const sharedReaders = (workspaceId: string | undefined) =>
  tableQuery({
    key: ['heraldo-audience-overlap', workspaceId ?? null],
    tables: ['heraldo_audience_subscribers'],
    enabled: Boolean(workspaceId),
    read: () => callDatabase('heraldo_shared_readers', { p_workspace_id: workspaceId ?? '' }),
  })

/** The lists of the workspace, and where the same people stand in two of them. */
export default function AudienceList() {
  const { workspaceId, canEdit } = useMarketing()
  const { rows } = audiences.useList(workspaceId)
  const { data: shared } = useQuery(sharedReaders(workspaceId))
  // Until the shared readers have loaded, an empty list stands in for them, so the register can
  // appear without waiting for the overlap.
  const pairs = audienceOverlap(rows, shared ?? [])
  // The first pair is drawn as a diagram and appears again at the top of the list. The list stops
  // at 50: of 60 pairs, the last 10 are not shown. The order that audienceOverlap returns
  // therefore decides which pair is drawn and which ones are cut.
  return (
    <>
      <RegisterView register={register} scopeId={workspaceId} canEdit={canEdit} />
      {pairs.length > 0 && (
        <Section
          title="The same people twice"
          description="Whoever stands in two lists gets what you send to both."
        >
          {pairs[0] && (
            <Card>
              <OverlapVenn pair={pairs[0]} />
            </Card>
          )}
          <Card className="max-h-60 divide-y overflow-y-auto p-0">
            {pairs.slice(0, 50).map(({ id, a, b, overlap, shareOfA, shareOfB, jaccard }) => (
              <p key={id} className="flex justify-between gap-4 px-4 py-2">
                <span className="min-w-0 truncate">
                  {a} and {b}
                </span>
                <span className="shrink-0 text-muted-foreground tabular-nums">
                  {counted(overlap, 'reader')} · {shareOfA}% and {shareOfB}%{' '}
                  <OverlapBadge jaccard={jaccard} />
                </span>
              </p>
            ))}
          </Card>
        </Section>
      )}
    </>
  )
}
