/*
 * Puts the signals people entered by hand together with those read from the log, and groups open
 * investors by how likely they are to commit. The entry editor gives the rows of the register and
 * the commands to change them; signalsInLog gives the rest from the log with data room visits.
 * Both meet in `lines`, one for each investor with at least one signal, where likelihoodOf sets
 * the group. Only entries made by hand can be changed here.
 */
import { useMemo } from 'react'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { useNotation } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { GroupHeading } from '../../parts/GroupHeading.tsx'
import { lookOf } from '../../parts/looks.ts'
import { LookBadge, StageBadge } from '../../parts/marks.tsx'
import { OpenRows } from '../../parts/OpenRows.tsx'
import { useEntryEditor } from '../../parts/useEntryEditor.tsx'
import { useWithInvestors } from '../../parts/useWithInvestors.ts'
import { useFundraiseState } from '../../records/fundraise.ts'
import {
  CLOSE_LIKELIHOOD,
  type CloseLikelihood,
  likelihoodOf,
  SIGNAL_KINDS,
  signals,
  signalsInLog,
} from './signals.ts'
import { useLogWithVisits } from './useLogWithVisits.ts'

/** What tells that somebody is serious, and how likely each is to commit. */
export default function SignalIntelligence() {
  const { openInvestors } = useFundraiseState()
  const logOf = useLogWithVisits()
  const { shortDay } = useNotation()
  // The register is passed through useWithInvestors before the editor gets it. The rows, the
  // menus, the empty state and the dialog all come from this one call, so they work on the same
  // entries.
  const { rows, add, menuOf, emptyState, dialog } = useEntryEditor(useWithInvestors(signals))
  const lines = useMemo(() => {
    // Grouped once up front, so that finding an investor's entries doesn't mean going through all
    // rows again for each of them.
    const noted = Map.groupBy(rows, ({ investorId }) => investorId)
    // Starts from the open investors, so entries about anybody else stay in the register but don't
    // appear here.
    return openInvestors.flatMap((investor) => {
      const own = noted.get(investor.id) ?? []
      // `own` stays apart from `all` because the rows need to know later which signals have an
      // entry behind them. The spread makes a new array, so the sort doesn't reorder the grouped
      // entries.
      const all = [...own, ...signalsInLog(logOf(investor.id))].sort((a, b) =>
        a.date < b.date ? 1 : -1,
      )
      // An empty array makes flatMap drop the investor. Without it, everybody without a signal
      // would still be listed by stage alone.
      if (all.length === 0) return []
      return [
        { id: investor.id, investor, own, all, likelihood: likelihoodOf(investor.stage, all) },
      ]
    })
  }, [rows, openInvestors, logOf])
  return (
    <>
      <Section
        title="Buying signals"
        description="Quick answers, long meetings and opened documents are read from the log. Add what only you noticed."
        actions={
          lines.length > 0 && add.available && <CommandButton command={add} variant="default" />
        }
      >
        {lines.length === 0
          ? emptyState()
          : Object.entries(CLOSE_LIKELIHOOD).map(([likelihood, look]) => {
              // The groups follow the order of the keys in CLOSE_LIKELIHOOD. The cast is needed
              // because Object.entries gives its keys as plain strings.
              const own = lines.filter(
                (line) => line.likelihood === (likelihood as CloseLikelihood),
              )
              // The head shows up to three different kinds, the most recent first, and the body
              // the first twelve signals. The likelihood was worked out from all of them, so it
              // can rest on more than is seen.
              return (
                <OpenRows
                  key={likelihood}
                  groups={[
                    {
                      key: likelihood,
                      heading: <GroupHeading aside={own.length}>{look.label}</GroupHeading>,
                      rows: own,
                    },
                  ]}
                  head={({ investor, all }) => (
                    <span className="flex items-center gap-2">
                      <span className="min-w-0 flex-1 truncate">
                        {investor.name}{' '}
                        <span className="font-normal text-muted-foreground">{investor.firm}</span>
                      </span>
                      <span className="@max-3xl/view:hidden flex gap-1">
                        {[...new Set(all.map(({ kind }) => kind))].slice(0, 3).map((kind) => (
                          <LookBadge key={kind} look={lookOf(SIGNAL_KINDS, kind)} />
                        ))}
                      </span>
                      <StageBadge stage={investor.stage} />
                    </span>
                  )}
                  body={({ all, own: noted }) => (
                    <ul className="flex flex-col gap-1.5">
                      {all.slice(0, 12).map((signal) => {
                        // A signal read from the log carries the id of its activity or visit and
                        // finds no entry here, so it gets no menu.
                        const entry = noted.find(({ id }) => id === signal.id)
                        return (
                          <li key={signal.id} className="flex min-h-7 items-center gap-3">
                            <span className="w-12 shrink-0 text-muted-foreground text-xs">
                              {shortDay(signal.date)}
                            </span>
                            <LookBadge look={lookOf(SIGNAL_KINDS, signal.kind)} />
                            <span className="min-w-0 flex-1 truncate">{signal.note}</span>
                            {entry && menuOf(entry)}
                          </li>
                        )
                      })}
                    </ul>
                  )}
                />
              )
            })}
      </Section>
      {dialog}
    </>
  )
}
