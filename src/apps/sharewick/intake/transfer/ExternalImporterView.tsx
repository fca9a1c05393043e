import { Award, Import, Layers, Milestone, Users } from 'lucide-react'
import { useCallback, useMemo, useState } from 'react'
import { ConventionChoice } from '#core/tables/ConventionChoice.tsx'
import { ProblemList } from '#core/tables/ProblemList.tsx'
import { TableFileDrop } from '#core/tables/TableFileDrop.tsx'
import { useTableFile } from '#core/tables/useTableImport.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Collapsible } from '#core/ui/Collapsible.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { sum } from '#lib/number.ts'
import type { Conventions } from '#lib/tables/conventions.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { joinQueries } from '../../parts/joinQueries.ts'
import { useGrants } from '../../records/grants.ts'
import { useRounds } from '../../records/rounds.ts'
import { useShareClasses } from '../../records/shareClasses.ts'
import { useShareholders } from '../../records/shareholders.ts'
import { CorrectRecordDialog } from '../CorrectRecordDialog.tsx'
import { type Provider, providerLabels } from './detectProvider.ts'
import { EntityStatCard } from './EntityStatCard.tsx'
import { entityFields } from './entityFields.ts'
import { importProviderPayload } from './importRecords.ts'
import { type AnyPlanned, PlannedRecords } from './PlannedRecords.tsx'
import {
  type CompanyRecords,
  classesThatDisagree,
  countPlan,
  type Decisions,
  decisionKey,
  planImport,
} from './planImport.ts'
import { type EntityKind, parseProviderExport } from './providerExports.ts'
import { readWorkbookSheets } from './providerFile.ts'

const kinds = [
  { kind: 'shareClasses', title: 'Share classes', icon: Layers },
  { kind: 'shareholders', title: 'Shareholders', icon: Users },
  { kind: 'rounds', title: 'Rounds', icon: Milestone },
  { kind: 'grants', title: 'Grants', icon: Award },
] as const

const providerOptions = (Object.keys(providerLabels) as Provider[]).map((value) => ({
  value,
  label: providerLabels[value],
}))

/** Brings a cap table over from the export of another provider. */
export default function ExternalImporterView() {
  const { companyId, canEdit } = useEquity()
  const file = useTableFile()
  const { table } = file
  const known = joinQueries([
    useShareClasses(companyId).query,
    useShareholders(companyId).query,
    useRounds(companyId).query,
    useGrants(companyId).query,
  ])

  if (!canEdit) return <Notice>You can look at this company, but not import into it.</Notice>
  if (!table) {
    return (
      <div className="flex max-w-2xl flex-col gap-4">
        <TableFileDrop
          {...file}
          onFile={file.open}
          onCancel={file.close}
          hint="The workbook that Carta, Pulley or AngelList exports, as XLSX, XLS or CSV"
        />
      </div>
    )
  }
  return (
    <QueryView query={known}>
      {([shareClasses, shareholders, rounds, grants]) => (
        <ProviderImport
          key={table.name}
          table={table}
          known={{ shareClasses, shareholders, rounds, grants }}
          onClose={file.close}
        />
      )}
    </QueryView>
  )
}

interface ProviderImportProps {
  table: NonNullable<ReturnType<typeof useTableFile>['table']>
  known: CompanyRecords
  onClose: () => void
}

type Corrections = Record<EntityKind, ReadonlyMap<number, Record<string, unknown>>>

const noCorrections = (): Corrections => ({
  shareClasses: new Map(),
  shareholders: new Map(),
  rounds: new Map(),
  grants: new Map(),
})

function ProviderImport({ table, known, onClose }: ProviderImportProps) {
  const { companyId } = useEquity()
  const [named, setNamed] = useState<Provider>()
  const [conventions, setConventions] = useState<Conventions>(table.conventions)
  const [corrections, setCorrections] = useState(noCorrections)
  const [decisions, setDecisions] = useState<Decisions>(new Map())
  const [included, setIncluded] = useState({
    shareClasses: true,
    shareholders: true,
    rounds: true,
    grants: true,
  })
  const [shown, setShown] = useState<EntityKind | 'leftOut'>('shareholders')
  const [corrected, setCorrected] = useState<{ kind: EntityKind; record: AnyPlanned }>()
  const [busy, run] = useBusy()

  const sheets = useMemo(() => readWorkbookSheets(table), [table])
  const { detection, payload: read } = useMemo(
    () => parseProviderExport(sheets, conventions, named),
    [sheets, conventions, named],
  )
  const payload = useMemo(() => {
    const correct = <Entity extends { row: number }>(kind: EntityKind, list: Entity[]): Entity[] =>
      list.map((record) => ({ ...record, ...corrections[kind].get(record.row) }))
    return {
      ...read,
      shareClasses: correct('shareClasses', read.shareClasses),
      shareholders: correct('shareholders', read.shareholders),
      rounds: correct('rounds', read.rounds),
      grants: correct('grants', read.grants),
    }
  }, [read, corrections])
  const plan = useMemo(() => planImport(payload, known, decisions), [payload, known, decisions])

  const decide = useCallback(
    (kind: EntityKind, row: number, decision: 'same' | 'new') =>
      setDecisions((before) => new Map(before).set(decisionKey(kind, row), decision)),
    [],
  )
  const unsure = (['shareholders', 'rounds', 'grants'] as const)
    .filter((kind) => included[kind])
    .flatMap((kind) =>
      plan[kind]
        .filter(({ is }) => is === 'unsure')
        .map(({ record }) => decisionKey(kind, record.row)),
    )
  const decideAll = (decision: 'same' | 'new') =>
    setDecisions((before) => new Map([...before, ...unsure.map((key) => [key, decision] as const)]))

  const kept = kinds.filter(({ kind }) => included[kind])
  const toAdd = sum(kept.map(({ kind }) => countPlan(plan[kind]).new))
  const total = sum(kept.map(({ kind }) => plan[kind].length))
  const importAll = () =>
    run(async () => {
      await importProviderPayload(companyId, payload, plan, included)
      onClose()
    })
  const leftOut = new Set(payload.problems.map(({ kind, row }) => kind + row)).size
  const warnings = [
    ...payload.warnings,
    ...classesThatDisagree(payload),
    ...(leftOut ? [`${plural(leftOut, 'row')} can't be imported. See “Left out” below.`] : []),
  ]
  const isKnown = payload.provider !== 'generic'

  return (
    <div className="flex flex-col gap-4">
      <Toolbar>
        <span className="min-w-0 truncate font-medium">{table.name}</span>
        <Select
          size="sm"
          aria-label="Provider"
          className="w-44"
          options={providerOptions}
          value={payload.provider}
          onValueChange={(provider) => {
            setNamed(provider)
            setCorrections(noCorrections())
          }}
        />
        <span title={detection.reasons.join('\n')}>
          <Badge tone={isKnown ? 'success' : 'warning'}>
            {named ? 'Chosen by you' : `${Math.round(detection.confidence * 100)}% sure`}
          </Badge>
        </span>
        <Button variant="ghost" size="sm" className="ml-auto" disabled={busy} onClick={onClose}>
          Another file
        </Button>
        <Button
          size="sm"
          busy={busy}
          disabled={toAdd === 0 || unsure.length > 0}
          onClick={importAll}
        >
          <Import aria-hidden />
          {`Import ${plural(toAdd, 'record')}`}
        </Button>
      </Toolbar>
      {busy && <Progress label="Importing" value={null} valueText={`0 of ${total}`} />}
      {warnings.length > 0 && (
        <Notice tone="warning">
          {warnings.map((warning) => (
            <p key={warning}>{warning}</p>
          ))}
        </Notice>
      )}
      {unsure.length > 0 && (
        <Notice
          tone="warning"
          title={`${plural(unsure.length, 'record')} may be in the company already`}
          actions={
            <>
              <Button size="sm" variant="outline" onClick={() => decideAll('same')}>
                Skip them
              </Button>
              <Button size="sm" variant="outline" onClick={() => decideAll('new')}>
                Add them
              </Button>
            </>
          }
        >
          Decide in the list, or for all of them at once.
        </Notice>
      )}
      {isKnown && (
        <>
          <div className="grid grid-cols-4 max-sm:grid-cols-2 gap-3">
            {kinds.map(({ kind, title, icon }) => (
              <EntityStatCard
                key={kind}
                icon={icon}
                title={title}
                counts={countPlan(plan[kind])}
                included={included[kind]}
                onIncludedChange={(on) => setIncluded((before) => ({ ...before, [kind]: on }))}
              />
            ))}
          </div>
          <Collapsible title="How numbers and dates are read">
            <ConventionChoice
              settled={table.conventions}
              value={conventions}
              onValueChange={(changed) => setConventions({ ...conventions, ...changed })}
            />
          </Collapsible>
          <Tabs
            className="shrink-0"
            label="Records"
            tabs={[
              ...kinds.map(({ kind, title }) => ({ value: kind, label: title })),
              ...(leftOut ? [{ value: 'leftOut' as const, label: `Left out ${leftOut}` }] : []),
            ]}
            value={shown}
            onValueChange={setShown}
          />
          {shown === 'leftOut' ? (
            <ProblemList
              title="Correct these rows in the file and choose it again, or go on without them"
              problems={payload.problems.map(({ kind, ...problem }) => ({
                ...problem,
                reason: `${kinds.find((each) => each.kind === kind)?.title}: ${problem.reason}`,
              }))}
            />
          ) : (
            <PlannedRecords
              kind={shown}
              label={kinds.find(({ kind }) => kind === shown)?.title ?? ''}
              records={plan[shown] as unknown as AnyPlanned[]}
              onDecide={decide}
              onCorrect={(record) => setCorrected({ kind: shown, record })}
            />
          )}
        </>
      )}
      {corrected && (
        <CorrectRecordDialog
          fields={entityFields[corrected.kind]}
          values={corrected.record.record}
          assumed={corrected.record.record.assumed}
          onSave={(values) =>
            setCorrections((before) => ({
              ...before,
              [corrected.kind]: new Map(before[corrected.kind]).set(corrected.record.record.row, {
                ...values,
                assumed: [],
              }),
            }))
          }
          onClose={() => setCorrected(undefined)}
        />
      )}
    </div>
  )
}
