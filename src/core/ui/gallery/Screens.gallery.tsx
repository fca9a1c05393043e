import { Coins, Layers, Plus, Receipt, Users } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '../Badge.tsx'
import { Bar, Legend, StackedBar } from '../Bar.tsx'
import { Button } from '../Button.tsx'
import { ChartCard } from '../ChartCard.tsx'
import { CommandButton } from '../CommandControls.tsx'
import { CommandPalette } from '../CommandPalette.tsx'
import { type Command, useCommands } from '../commands.ts'
import { Field } from '../Field.tsx'
import { Figure, FigureRow } from '../Figure.tsx'
import { FileDrop } from '../FileDrop.tsx'
import { InfoTooltip } from '../InfoTooltip.tsx'
import { KpiCard } from '../KpiCard.tsx'
import { ModuleSectionHeader } from '../ModuleSectionHeader.tsx'
import { PageHeader, Section } from '../Page.tsx'
import { Ring } from '../Ring.tsx'
import { SortableList } from '../SortableList.tsx'
import { StatCard } from '../StatCard.tsx'
import { TimezonePicker } from '../TimezonePicker.tsx'
import { toast } from '../toast.tsx'

const parts = [
  { id: 'f', label: 'Founders', value: 6_200_000, text: '6,200,000' },
  { id: 's', label: 'Series Seed', value: 2_100_000, text: '2,100,000' },
  { id: 'a', label: 'Series A', value: 3_400_000, text: '3,400,000' },
  { id: 'p', label: 'Option pool', value: 1_300_000, text: '1,300,000' },
]

const months = ['Jan', 'Feb', 'Mar', 'Apr', 'May', 'Jun'].map((month, i) => ({
  month,
  expense: 42_000 + i * 9_400,
  reversed: 6000 + ((i * 7) % 5) * 2400,
}))

const wait = (time: number) => new Promise((done) => setTimeout(done, time))

export default function Screens() {
  const [palette, setPalette] = useState(false)
  const [order, setOrder] = useState(['Common', 'Series Seed', 'Series A'])
  const [zone, setZone] = useState<string | null>(null)
  const addHolder: Command = {
    id: 'holder.add',
    label: 'Add shareholder',
    icon: Plus,
    shortcut: 'N',
    group: 'Cap table',
    run: () => wait(1500).then(() => toast.success('Shareholder added')),
  }
  useCommands([
    addHolder,
    { id: 'round.add', label: 'Open a round', icon: Layers, group: 'Cap table', run() {} },
    { id: 'go.grants', label: 'Go to Grants', shortcut: '3', group: 'Navigation', run() {} },
  ])
  return (
    <div className="flex flex-col gap-6">
      <CommandPalette open={palette} onOpenChange={setPalette} />
      <PageHeader
        title="Cap table"
        aside={<Badge tone="success">Balanced</Badge>}
        description="Acme Robotics, Inc., as of 4 May 2027"
        actions={
          <>
            <Button variant="outline" onClick={() => setPalette(true)}>
              Commands
            </Button>
            <CommandButton command={addHolder} variant="default" />
          </>
        }
      />
      <div className="grid grid-cols-4 gap-3">
        <KpiCard
          label="Fully diluted"
          value={13_000_000}
          formattedValue="13.0M"
          icon={Layers}
          trend={{ value: 4.2, label: 'since the last round' }}
          sparkData={[8, 8, 9, 11, 11, 13]}
        />
        <KpiCard
          label="Raised"
          value={950}
          formattedValue="MYR 950"
          icon={Coins}
          subtitle="Two rounds"
        />
        <KpiCard
          label="Holders"
          value={43}
          icon={Users}
          trend={{ value: -2.1 }}
          sparkData={[5, 5, 5]}
        />
        <KpiCard label="Expense" value={0} icon={Receipt} emptyHint="No grants vest yet" />
      </div>
      <FigureRow>
        <Figure
          label="Issued shares"
          value="11.7M"
          exact="11,700,000"
          detail="90.0% of fully diluted"
        />
        <Figure label="Option pool" value="1.3M" detail="412,000 free" />
        <Figure label="Last price" value="$1.2045" detail="Series A, March 2027" />
        <Figure label="Post-money" value="$15.7M" />
      </FigureRow>
      <Section
        title="Ownership"
        description="By share class"
        actions={
          <Button size="sm" variant="outline">
            Export
          </Button>
        }
      >
        <StackedBar label="Ownership by class" parts={parts} />
        <Legend parts={parts} />
      </Section>
      <div className="grid grid-cols-3 gap-3">
        <ChartCard
          title="Expense by month"
          description="ASC 718, graded"
          kind="bar"
          data={months}
          xKey="month"
          series={[
            { key: 'expense', label: 'Expense' },
            { key: 'reversed', label: 'Reversed' },
          ]}
        />
        <ChartCard
          title="Expense"
          kind="area"
          data={months}
          xKey="month"
          series={[{ key: 'expense' }]}
          hideLegend
        />
        <ChartCard title="Ownership" kind="pie" data={parts} xKey="label" series={[]} />
      </div>
      <div className="grid grid-cols-3 items-start gap-6">
        <div className="flex flex-col gap-3">
          <div className="flex items-center gap-3">
            <Ring label="3/5 steps complete" fraction={0.6}>
              3
            </Ring>
            <Ring
              label="72 of 100"
              fraction={0.72}
              size={44}
              strokeWidth={5}
              color="var(--success)"
            >
              72
            </Ring>
            <Ring label="0/5" fraction={0}>
              0
            </Ring>
            <StatCard icon={Users} label="People" value="12" />
          </div>
          <Bar fraction={0.4} />
          <ModuleSectionHeader
            moduleKey="cap_table"
            count={43}
            onOpenSettings={() => {}}
            quickTips={['Shift selects a range.', 'Press ⌘K to find anything.']}
          />
          <span>
            Strike price{' '}
            <InfoTooltip
              entry={{
                title: 'Strike price',
                definition: 'What one share costs on exercise.',
                example: 'At $1, 100 options cost $100.',
              }}
            />
          </span>
        </div>
        <div className="flex flex-col gap-3">
          <Field label="Time zone">
            <TimezonePicker value={zone} onChange={setZone} />
          </Field>
        </div>
        <div className="flex flex-col gap-3">
          <FileDrop
            accept=".pdf,.docx"
            multiple
            hint="PDF or Word, up to 25 MB"
            onFiles={(files) => toast.info(`${files.length} files`)}
          />
          <SortableList items={order} itemId={String} itemName={String} onReorder={setOrder}>
            {(name, handle) => (
              <div className="flex h-9 items-center gap-2 border-b">
                {handle}
                {name}
              </div>
            )}
          </SortableList>
        </div>
      </div>
    </div>
  )
}
