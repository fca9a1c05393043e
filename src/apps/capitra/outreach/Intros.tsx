/*
 * Shows two panels: whom to ask for an introduction, and who has introduced investors so far. The
 * first pairs investors who share a portfolio company and keeps a pair when one side was met and
 * the other wasn't; its button opens a letter to the one who was met. The second groups the open
 * investors by the introducer named with them. Both are derived from the round's investors, and
 * nothing is stored here.
 */
import { Mail, UserRoundPlus } from 'lucide-react'
import { useMemo } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { EmptyHint, EmptyState } from '#core/ui/EmptyState.tsx'
import { Panel } from '#core/ui/Panel.tsx'
import { coInvestments } from '#lib/fundraising/network.ts'
import { stageIndex } from '#lib/fundraising/records.ts'
import { nameKey } from '#lib/text.ts'
import { useDesk } from '../frame/desk.ts'
import { InvestorRow } from '../parts/InvestorRow.tsx'
import { StageBadge } from '../parts/marks.tsx'
import { useFundraiseState } from '../records/fundraise.ts'

/**
 * Caps the suggestions only; the panel of introducers has no such limit.
 */
const most = 25

/** Who introduced whom, and who could introduce you to those whom you haven't met. */
export default function Intros() {
  const { openInvestors, investorOf, canEdit, activeRound } = useFundraiseState()
  const { ask } = useDesk()
  const sources = useMemo(() => {
    // An introducer of nothing but spaces counts as none. Without this filter, all such investors
    // would form a group with a blank heading.
    const named = openInvestors.filter(({ introSource }) => introSource?.trim())
    // Names with the same key fall into one group, and the heading uses the spelling of its first
    // investor. The largest group comes first, and equal ones stay in the order in which they were
    // found. The badge counts the whole group while at most five are listed: 7 investors show a 7
    // and five rows.
    return [...Map.groupBy(named, ({ introSource }) => nameKey(introSource ?? ''))].sort(
      ([, a], [, b]) => b.length - a.length,
    )
  }, [openInvestors])
  const possible = useMemo(() => {
    // The first meeting itself already counts as met, as does every stage with a higher index.
    const isMet = (stage: string) => stageIndex(stage) >= stageIndex('first_meeting')
    const found = new Map<string, { by: string; company: string }>()
    for (const { from, to, company } of coInvestments(openInvestors)) {
      // A shared company works both ways, so each pair is tried with either side as the one to be
      // introduced.
      for (const [who, by] of [
        [from, to],
        [to, from],
      ] as const) {
        const [one, friend] = [investorOf(who), investorOf(by)]
        // Say A has had a first meeting and B is at an earlier stage. With A as the target the
        // pair is skipped, as A is met; with B as the target and A as the friend it passes. When
        // both were met, or neither, both directions are skipped.
        if (!one || !friend || isMet(one.stage) || !isMet(friend.stage)) continue
        // The first link found wins, so an investor appears once even if several friends or
        // companies connect them.
        if (!found.has(who)) found.set(who, { by, company })
      }
    }
    // Cut after the map is complete, so the limit counts investors and not pairs.
    return [...found].slice(0, most)
  }, [openInvestors, investorOf])
  // Has to stay below the hooks: React needs the same hooks in the same order on every render,
  // also when there are no investors.
  if (openInvestors.length === 0) {
    return (
      <EmptyState
        icon={UserRoundPlus}
        title="No introductions yet"
        description="Say with each investor who introduced you, and you see here who helps most."
        className="m-auto"
      />
    )
  }
  return (
    <div className="grid grid-cols-1 items-start gap-4 @3xl/view:grid-cols-2">
      <Panel title="Ask for an introduction">
        {possible.length === 0 ? (
          <EmptyHint
            icon={UserRoundPlus}
            title="Nobody yet"
            hint="Enter portfolio companies: investors who share one know each other."
          />
        ) : (
          <ul className="flex flex-col">
            {possible.map(([id, { by, company }]) => {
              // The memo holds only ids, so both records are looked up again here. The check for
              // missing ones also lets the compiler treat them as present below.
              const [investor, friend] = [investorOf(id), investorOf(by)]
              if (!investor || !friend) return null
              return (
                <InvestorRow
                  key={id}
                  investor={investor}
                  detail={`${friend.name} knows them from ${company}`}
                >
                  {canEdit && (
                    <Button
                      variant="outline"
                      size="sm"
                      className="relative"
                      onClick={() =>
                        ask({
                          kind: 'letter',
                          investorIds: [by],
                          subject: `An introduction to ${investor.firm ?? investor.name}?`,
                          body: `Hi ${friend.name.split(' ')[0]},\n\nYou and ${investor.name} both back ${company}. We think that ${investor.firm ?? 'they'} would fit our ${activeRound.type || 'round'} well. Would you introduce us?\n\nI can send you a few lines to pass on.`,
                        })
                      }
                    >
                      <Mail aria-hidden /> Ask {friend.name.split(' ')[0]}
                    </Button>
                  )}
                </InvestorRow>
              )
            })}
          </ul>
        )}
      </Panel>
      <Panel title="Who introduced you">
        {sources.length === 0 ? (
          <EmptyHint
            icon={UserRoundPlus}
            title="Nobody was named"
            hint="Say with each investor who introduced you."
          />
        ) : (
          sources.map(([key, list]) => (
            <section key={key}>
              <h3 className="flex items-center gap-2 font-medium">
                {list[0]?.introSource} <Badge>{list.length}</Badge>
              </h3>
              <ul className="flex flex-col">
                {list.slice(0, 5).map((investor) => (
                  <InvestorRow key={investor.id} investor={investor}>
                    <StageBadge stage={investor.stage} />
                  </InvestorRow>
                ))}
              </ul>
            </section>
          ))
        )}
      </Panel>
    </div>
  )
}
