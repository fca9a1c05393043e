/*
 * Shows in a dialog the latest runs of one rule or of several. Two requests follow each other: the
 * first reads the runs, the second reads the names of their records from a table that the app
 * chooses. Both are joined in memory into the rows that RunList draws, and RunList also gets the
 * query's state, failures included.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { useQuery } from '@tanstack/react-query'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { type RuleRun, RunList } from './RunList.tsx'
import type { ListedRule, RuleKinds } from './ruleKinds.ts'

/**
 * The names are in the key along with the ids because the rows carry a rule's name: after a
 * rename, a key of ids alone would still match rows with the old one.
 */
const runsOf = (rules: readonly ListedRule[], { records, noun }: RuleKinds) =>
  tableQuery<RuleRun[]>({
    key: ['rule-runs', rules.map(({ id, name }) => [id, name])],
    tables: ['rule_runs', ...(records ? [records.table] : [])],
    read: async (signal) => {
      // Fifty is the limit for all rules together, so a busy rule can crowd out a quiet one. The
      // id settles the order of runs with the same time.
      const rows =
        dataOf(
          await supabase
            .from('rule_runs')
            .select('id, rule_id, record_id, status, error, created_at')
            .in(
              'rule_id',
              rules.map(({ id }) => id),
            )
            .order('created_at', { ascending: false })
            .order('id')
            .limit(50)
            .abortSignal(signal),
        ) ?? []
      // Ten runs on one record ask for its name once, and no runs at all skip the second request.
      const ids = [...new Set(rows.map(({ record_id }) => record_id))]
      // Which table it is, only the app knows.
      const named =
        records && ids.length > 0
          ? dataOf(
              await (supabase as unknown as SupabaseClient)
                .from(records.table)
                .select(`id, name:${records.name}` as '*')
                .in('id', ids)
                .abortSignal(signal),
            )
          : []
      const names = new Map<string, string>(named?.map(({ id, name }) => [id, name]))
      return rows.map(({ id, rule_id, record_id, status, error, created_at }) => ({
        id,
        ...(rules.length > 1 && { rule: rules.find((rule) => rule.id === rule_id)?.name }),
        // It may be gone, or not for the reader's eyes.
        record: names.get(record_id) ?? `A ${noun} that you can’t see`,
        status,
        error,
        at: created_at,
      }))
    },
  })

interface RuleRunsProps {
  kinds: RuleKinds
  rules: readonly ListedRule[]
  onClose: () => void
}

/** What a rule did lately, or all of them, and to which records. */
export function RuleRuns({ kinds, rules, onClose }: RuleRunsProps) {
  const query = useQuery(runsOf(rules, kinds))
  const [one, ...others] = rules
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={one && others.length === 0 ? one.name : 'Log'}
      description={others.length === 0 ? 'What it did lately' : 'What all of them did lately'}
      isLive
    >
      <DialogBody className="pb-5">
        <RunList runs={query} />
      </DialogBody>
    </Dialog>
  )
}
