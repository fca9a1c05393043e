/*
 * Lays out the start page: four key figures, the pipeline and workload cards, then the coming
 * dates and the activity feed. One figures query feeds the key figures and the pipeline, while the
 * other parts fetch their own data. Workload sits inside the figures' `QueryView` and so mounts
 * only when that draws its content; dates and activity sit outside and do not wait for the
 * figures.
 */
import { BriefcaseBusiness, CalendarClock, FolderPlus, Swords } from 'lucide-react'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { LoadingFigures } from '#core/ui/Figure.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { PracticeMark } from '../parts/PracticeMark.tsx'
import { useJuriva } from '../parts/useJuriva.ts'
import { useFigures } from '../records/figures.ts'
import { ComingDates } from './ComingDates.tsx'
import { JurivaActivityFeed } from './JurivaActivityFeed.tsx'
import { JurivaKpiCard } from './JurivaKpiCard.tsx'
import { JurivaMattersPipeline } from './JurivaMattersPipeline.tsx'
import { JurivaTeamWorkload } from './JurivaTeamWorkload.tsx'

/** In percent; unknown where there was nothing last month. */
function changeOf(now: number, before: number) {
  // Nothing can be divided by 0. The empty object, spread into the card, leaves `change`
  // undefined, and the card then omits the comparison.
  if (before === 0) return {}
  // From 6 to 9 gives 50. From 8 to 5 gives -37.5, which `Math.round` takes to -37, as it rounds
  // halves upwards.
  const change = Math.round(((now - before) / before) * 100)
  // The trend follows the rounded change, so that arrow and number agree: from 1000 to 1001 is 0.1
  // percent, rounds to 0 and counts as flat.
  return { change, trend: change > 0 ? 'up' : change < 0 ? 'down' : 'flat' }
}

/** The practice at a glance. */
export default function JurivaDashboard() {
  const { scopeId } = useJuriva()
  const { open } = useFrame()
  // Passed whole to `QueryView`, which hands the loaded figures to the function below. The
  // placeholder shown meanwhile has the same four figures and two cards, so the layout shifts
  // little when they arrive.
  const query = useFigures(scopeId)
  return (
    <>
      <PracticeMark />
      <QueryView
        query={query}
        failure="The figures could not be loaded."
        loading={
          <>
            <LoadingFigures count={4} />
            <div className="grid grid-cols-1 @3xl/view:grid-cols-2 gap-3">
              <Card className="h-70" />
              <Card className="h-70" />
            </div>
          </>
        }
      >
        {(figures) => (
          <>
            <div className="grid @2xl/view:grid-cols-4 grid-cols-2 gap-3">
              <JurivaKpiCard
                label="Open matters"
                value={figures.open}
                icon={BriefcaseBusiness}
                onOpen={() => open('matters')}
              />
              <JurivaKpiCard
                label="Opened this month"
                value={figures.opened}
                {...changeOf(figures.opened, figures.openedBefore)}
                icon={FolderPlus}
                onOpen={() => open('analytics')}
              />
              <JurivaKpiCard
                label="Due within a week"
                value={figures.dueSoon}
                icon={CalendarClock}
                onOpen={() => open('calendar')}
              />
              <JurivaKpiCard
                label="Open conflicts"
                value={figures.conflicts}
                icon={Swords}
                onOpen={() => open('conflicts')}
              />
            </div>
            <div className="grid grid-cols-1 @3xl/view:grid-cols-2 gap-3">
              <JurivaMattersPipeline figures={figures} />
              <JurivaTeamWorkload />
            </div>
          </>
        )}
      </QueryView>
      <div className="grid grid-cols-1 items-start @3xl/view:grid-cols-2 gap-6">
        <Section
          title="What comes next"
          actions={
            <Button variant="ghost" size="sm" onClick={() => open('calendar')}>
              Calendar
            </Button>
          }
        >
          <ComingDates />
        </Section>
        <Section
          title="Activity"
          actions={
            <Button variant="ghost" size="sm" onClick={() => open('audit')}>
              Whole log
            </Button>
          }
        >
          <JurivaActivityFeed maxItems={10} />
        </Section>
      </div>
    </>
  )
}
