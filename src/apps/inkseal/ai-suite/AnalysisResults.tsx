import { BadgeDollarSign, BellRing, CalendarClock, ClipboardList, PackageCheck } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Card } from '#core/ui/Card.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { Section } from '#core/ui/Page.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { capitalize } from '#lib/text.ts'
import { Tiles } from './AiResultCard.tsx'
import type { Anomaly, Clause, Findings, Obligation, Party } from './agreementAnalysis.ts'
import { severityLabels, severityTone } from './answers.ts'

const anomalyLabels: Record<Anomaly['type'], string> = {
  missing: 'Missing Clause',
  unusual: 'Unusual Provision',
  inconsistent: 'Inconsistency',
  risky: 'Risk Gap',
}

const levels = [
  ['executive', 'Executive'],
  ['legal', 'Legal'],
  ['technical', 'Technical'],
] as const

interface AnalysisResultsProps {
  findings: Findings
  obligations: ReactNode
}

/** What an analysis has found, by subject. */
export function AnalysisResults({ findings, obligations }: AnalysisResultsProps) {
  const { summaries, clauses, parties, anomalies, complianceItems } = findings
  const panels = [
    {
      value: 'summary',
      label: 'Summary',
      content: levels.map(([level, label]) => (
        <Section key={level} title={label}>
          <p className="whitespace-pre-line">{summaries[level] || '—'}</p>
        </Section>
      )),
    },
    {
      value: 'clauses',
      label: `Clauses ${clauses.length}`,
      content: clauses.map((clause) => <ClauseReview key={clause.id} clause={clause} />),
    },
    {
      value: 'parties',
      label: `Parties ${parties.length}`,
      content: parties.map((party) => <PartyCard key={party.id} party={party} />),
    },
    {
      value: 'anomalies',
      label: `Anomalies ${anomalies.length}`,
      content: anomalies.map((anomaly) => <AnomalyCard key={anomaly.id} anomaly={anomaly} />),
    },
    {
      value: 'compliance',
      label: `Compliance ${complianceItems.length}`,
      content: complianceItems.map(({ id, requirement, category }) => (
        <Card key={id} className="flex items-start gap-3 p-3">
          <Badge tone="warning">{category}</Badge>
          <p>{requirement}</p>
        </Card>
      )),
    },
    { value: 'obligations', label: 'Obligations', content: obligations },
  ]
  return (
    <Tabs label="Analysis" tabs={panels}>
      {panels.map(({ value, content }) => (
        <TabPanel key={value} value={value} className="flex flex-col gap-3">
          {Array.isArray(content) && content.length === 0 ? (
            <p className="text-muted-foreground">Nothing was found.</p>
          ) : (
            content
          )}
        </TabPanel>
      ))}
    </Tabs>
  )
}

function ClauseReview({ clause }: { clause: Clause }) {
  return (
    <Card className="flex flex-col gap-1.5">
      <p className="flex flex-wrap items-center gap-2">
        <span className="text-muted-foreground text-xs">{clause.section}</span>
        <span className="font-medium">{clause.title}</span>
        <Badge tone={severityTone(clause.riskLevel)}>{severityLabels[clause.riskLevel]} Risk</Badge>
        <Badge tone="outline">{clause.category}</Badge>
        {clause.isStandard && <Badge tone="outline">Standard</Badge>}
      </p>
      <p>{clause.text}</p>
      {clause.negotiationSuggestion && (
        <p className="text-muted-foreground">→ {clause.negotiationSuggestion}</p>
      )}
    </Card>
  )
}

function PartyCard({ party }: { party: Party }) {
  const { obligations, rights } = party
  return (
    <Card className="flex flex-col gap-3">
      <p className="flex items-center gap-2">
        <span className="font-medium">{party.name}</span>
        <span className="text-muted-foreground">{party.role}</span>
        <Badge tone={severityTone(party.riskExposure)} className="ml-auto">
          {severityLabels[party.riskExposure]} Risk
        </Badge>
      </p>
      <Tiles
        tiles={[
          ['Obligations', obligations],
          ['Rights', rights],
          [
            'Obl/Rights Ratio',
            rights === 0 ? '—' : writeFigure(obligations / rights, 1),
            obligations > rights ? 'text-warning' : 'text-success',
          ],
        ]}
      />
      {party.details && <p>{party.details}</p>}
    </Card>
  )
}

function AnomalyCard({ anomaly }: { anomaly: Anomaly }) {
  return (
    <Card className="flex flex-col gap-2">
      <p className="flex items-center gap-2">
        <span className="font-medium">{anomalyLabels[anomaly.type]}</span>
        <Badge tone={severityTone(anomaly.severity)}>{severityLabels[anomaly.severity]}</Badge>
      </p>
      {anomaly.affectedClauses.length > 0 && (
        <p className="text-muted-foreground text-xs">
          Affects: {anomaly.affectedClauses.join(', ')}
        </p>
      )}
      <p>{anomaly.description}</p>
      <div className="rounded-md bg-muted p-3">
        <p className="font-medium text-xs">Recommendation</p>
        <p>{anomaly.suggestion}</p>
      </div>
    </Card>
  )
}

const obligationIcons = {
  deadline: CalendarClock,
  payment: BadgeDollarSign,
  deliverable: PackageCheck,
  notice: BellRing,
  reporting: ClipboardList,
}
const obligationTones = { upcoming: 'primary', active: 'success', overdue: 'destructive' } as const

export function ObligationRow({ obligation }: { obligation: Obligation }) {
  const { type, status, dueDate, amount, party, isRecurring } = obligation
  const TypeIcon = obligationIcons[type]
  return (
    <li className="flex items-start gap-3 px-3 py-2.5">
      <TypeIcon aria-hidden className="mt-0.5 size-4 shrink-0 text-muted-foreground" />
      <div className="min-w-0 flex-1">
        <p>{obligation.description}</p>
        <p className="flex flex-wrap gap-x-3 text-muted-foreground text-xs">
          {dueDate && <span>Due: {dueDate}</span>}
          {amount && <span>Amount: {amount}</span>}
          <span>Party: {party}</span>
          {isRecurring && <span>↻ Recurring</span>}
        </p>
      </div>
      <Badge tone={obligationTones[status]}>{capitalize(status)}</Badge>
      <Badge tone="outline">{capitalize(type)}</Badge>
    </li>
  )
}
