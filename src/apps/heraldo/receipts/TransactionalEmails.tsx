/*
 * Compares the templates of a workspace by how their messages fared, in a sortable table, and
 * shows one template in detail in a dialog. The rows come from messageFigures and arrive with
 * their rates already worked out as percentages. Their order in the answer also gives the places
 * and medals, which is why these are kept apart from the sorting of the table. A click stores the
 * row in the opened state, from which TemplateStatsDetail draws its counts and bars.
 */
import { useQuery } from '@tanstack/react-query'
import { ChartNoAxesColumn } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Bar } from '#core/ui/Bar.tsx'
import { DataTable } from '#core/ui/DataTable.tsx'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Figure, FigureRow } from '#core/ui/Figure.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { deliveryQuality as deliveryRateGrade } from '../channels/deliveryQuality.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { messageFigures, type TemplateStats } from './messages.ts'

/**
 * Read by place, counted from 0. Place 3 finds nothing here and is written as the number 4.
 */
const medals = ['🥇', '🥈', '🥉']
/**
 * For counts that should stay at zero: 0 is muted, anything above it is bold and red.
 */
const bad = (count: number) => (
  <span className={count > 0 ? 'font-semibold text-destructive' : 'text-muted-foreground'}>
    {writeFigure(count)}
  </span>
)

/** How the messages of each template fare, most sent first. */
export default function TransactionalEmails() {
  const { workspaceId } = useMarketing()
  const query = useQuery(messageFigures(workspaceId))
  // Holds the row that was clicked. If the figures are read again, the table changes and an open
  // dialog keeps its numbers.
  const [opened, setOpened] = useState<TemplateStats>()
  // Places follow the order of the answer, not the one on the screen. The template that came third
  // keeps its bronze medal when somebody sorts by name or by bounces. Until there is data the map
  // is empty.
  const places = new Map(query.data?.map(({ template_slug }, place) => [template_slug, place]))
  // The id of such a column is also the name of the field it reads, so the union admits just those
  // fields of TemplateStats that are plain counts.
  const figure = (id: 'total' | 'delivered' | 'opened' | 'clicked', header: string) => ({
    id,
    header,
    width: 95,
    align: 'right' as const,
    // Sorting takes the raw number and the cell the written one, as text would put 1000 before 9.
    sort: (row: TemplateStats) => row[id],
    cell: (row: TemplateStats) => writeFigure(row[id]),
  })
  return (
    <>
      <DataTable
        label="Templates"
        rows={query.data}
        query={query}
        fill
        rowId={({ template_slug }) => template_slug}
        onOpen={setOpened}
        columns={[
          {
            id: 'template',
            header: 'Template',
            minWidth: 200,
            sort: ({ template_slug }) => template_slug,
            cell: ({ template_slug }) => {
              // Rows and places come from the same data, so a place is found for each row. The 0
              // is there because a Map's get may return undefined as far as its type goes.
              const place = places.get(template_slug) ?? 0
              return (
                <>
                  <span className="mr-2 inline-block w-6 text-center">
                    {medals[place] ?? place + 1}
                  </span>
                  <code>{template_slug}</code>
                </>
              )
            },
          },
          figure('total', 'Sent'),
          figure('delivered', 'Delivered'),
          figure('opened', 'Opened'),
          figure('clicked', 'Clicked'),
          {
            id: 'bounced',
            header: 'Bounced',
            width: 90,
            align: 'right',
            sort: ({ bounced }) => bounced,
            cell: ({ bounced }) => bad(bounced),
          },
          {
            id: 'failed',
            header: 'Failed',
            width: 80,
            align: 'right',
            sort: ({ failed }) => failed,
            cell: ({ failed }) => bad(failed),
          },
          {
            id: 'rate',
            header: 'Delivery',
            width: 150,
            align: 'right',
            sort: ({ delivery_rate }) => delivery_rate,
            // The rate is a percentage but Bar takes a fraction: 96 is written as 96% and drawn as
            // 0.96. The grade supplies the class of the number and the colour of the bar, so both
            // change together.
            cell: ({ delivery_rate }) => {
              const { text, bar } = deliveryRateGrade(delivery_rate)
              return (
                <span className="flex items-center justify-end gap-2">
                  <span className="w-16">
                    <Bar fraction={delivery_rate / 100} color={bar} />
                  </span>
                  <span className={text}>{delivery_rate}%</span>
                </span>
              )
            },
          },
          {
            id: 'open',
            header: 'Open rate',
            width: 95,
            align: 'right',
            sort: ({ open_rate }) => open_rate,
            cell: ({ open_rate }) => `${open_rate}%`,
          },
        ]}
        empty={
          <EmptyState
            icon={ChartNoAxesColumn}
            title="No figures yet"
            description="With the first receipt, you see here how many arrive and are opened."
          />
        }
      />
      {opened && <TemplateStatsDetail stats={opened} onClose={() => setOpened(undefined)} />}
    </>
  )
}

interface TemplateStatsDetailProps {
  stats: TemplateStats
  onClose: () => void
}

export function TemplateStatsDetail({ stats, onClose }: TemplateStatsDetailProps) {
  // The same grading as in the table, so a template has the same colour in its row and in its
  // detail. The label in words is used here alone.
  const grade = deliveryRateGrade(stats.delivery_rate)
  // Percentages again, divided by 100 where the bars are drawn: an open rate of 45 gives a bar of
  // 0.45. Only the delivery rate is graded, the other two have fixed colours.
  const rates = [
    { label: 'Delivery Rate', value: stats.delivery_rate, color: grade.bar },
    { label: 'Open Rate', value: stats.open_rate, color: 'var(--chart-4)' },
    { label: 'Click Rate', value: stats.click_rate, color: 'var(--chart-2)' },
  ]
  // Without "as const" each pair would be an array of strings or numbers mixed, and the value
  // could not be passed on as a number. The labels serve as React keys, so they must differ.
  const counts = [
    ['Total Sent', stats.total],
    ['Delivered', stats.delivered],
    ['Opened', stats.opened],
    ['Clicked', stats.clicked],
    ['Bounced', stats.bounced],
    ['Failed', stats.failed],
  ] as const
  return (
    <Dialog
      open
      onOpenChange={onClose}
      title={
        <span className="flex items-center gap-2">
          <code>{stats.template_slug}</code>
          <Badge>
            <span className={grade.text}>{grade.label}</span>
          </Badge>
        </span>
      }
    >
      <DialogBody className="flex flex-col gap-5 pb-5">
        <FigureRow>
          {counts.map(([label, value]) => (
            <Figure key={label} label={label} value={writeFigure(value)} />
          ))}
        </FigureRow>
        {rates.map(({ label, value, color }) => (
          <div key={label}>
            <p className="mb-1.5 flex justify-between">
              {label}
              <span className="tabular-nums">{value}%</span>
            </p>
            <Bar fraction={value / 100} color={color} />
          </div>
        ))}
      </DialogBody>
    </Dialog>
  )
}
