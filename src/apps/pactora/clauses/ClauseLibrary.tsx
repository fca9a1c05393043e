/*
 * Lists a workspace's clauses with search, a type filter and charts, and lets those who can edit
 * add, change, duplicate, analyze and delete them. The loaded rows are narrowed in memory to
 * shown, which feeds both the table and the charts. Results of an analysis stay in useContractAi,
 * where the panel finds them by clause id, while the risk level alone is written back to the
 * clause. The dialog opens from local state or from the id in the frame, so closing it has to deal
 * with both.
 */
import { Copy, Globe, Library, Pencil, Plus, SearchX, Sparkles, Trash2 } from 'lucide-react'
import { useMemo, useState } from 'react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { write } from '#core/data/write.ts'
import { useFrame } from '#core/frame/useFrame.ts'
import { Badge } from '#core/ui/Badge.tsx'
import { CommandButton } from '#core/ui/CommandControls.tsx'
import { type Command, useCommands } from '#core/ui/commands.ts'
import { confirm } from '#core/ui/confirm.tsx'
import { type Column, DataTable } from '#core/ui/DataTable.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Toolbar } from '#core/ui/Page.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { SearchField } from '#core/ui/SearchField.tsx'
import { Select } from '#core/ui/Select.tsx'
import { clauseTypeLabels, riskLevels } from '#lib/contracts/contracts.ts'
import { matchesSearch } from '#lib/text.ts'
import { useContractAi } from '../ai-suite/useContractAi.ts'
import { RiskLevelBadge } from '../parts/looks.tsx'
import { usePactora } from '../parts/usePactora.ts'
import { loadReadyClauses } from '../ready/readyClauses.ts'
import { type ContractClause, clauses, rateClauses } from '../records/clauses.ts'
import { ClauseAnalysisPanel } from './ClauseAnalysisPanel.tsx'
import { ClauseLibraryCharts } from './ClauseCharts.tsx'
import { ClauseDialog } from './ClauseDialog.tsx'

/**
 * An unknown type falls back to its raw text. Cell, sorting and search all use this, so a clause
 * is found and ordered by the words that are on the screen.
 */
const typeOf = ({ clause_type }: ContractClause) => clauseTypeLabels[clause_type] ?? clause_type
const idOf = ({ id }: ContractClause) => id
/**
 * The key order of riskLevels serves as the ranking of risks.
 */
const order = Object.keys(riskLevels)

const columns: Column<ContractClause>[] = [
  {
    id: 'title',
    header: 'Clause',
    minWidth: 260,
    sort: ({ title }) => title,
    cell: ({ title, body }) => (
      <span className="flex min-w-0 items-baseline gap-2">
        <span className="shrink-0 truncate font-medium">{title}</span>
        <span className="truncate text-muted-foreground text-xs">{body.slice(0, 100)}</span>
      </span>
    ),
  },
  { id: 'type', header: 'Type', width: 170, sort: typeOf, cell: typeOf },
  {
    id: 'risk',
    header: 'Risk',
    width: 100,
    // Sorts by rank and not by the alphabet. A level missing from the order gets -1 and so ranks
    // below the known ones.
    sort: ({ risk_level }) => order.indexOf(risk_level),
    cell: ({ risk_level }) => <RiskLevelBadge level={risk_level} />,
  },
  {
    id: 'marks',
    header: 'Use',
    width: 130,
    spare: 1,
    // Only the number of jurisdictions fits here; their names are in the title of the span.
    cell: ({ is_standard, is_fallback, jurisdiction_tags }) => (
      <span className="flex items-center gap-1.5">
        {is_standard && <Badge tone="primary">Std</Badge>}
        {is_fallback && <Badge>Fallback</Badge>}
        {jurisdiction_tags.length > 0 && (
          <span
            title={jurisdiction_tags.join(', ')}
            className="flex items-center gap-0.5 text-muted-foreground text-xs"
          >
            <Globe aria-label="Jurisdictions" className="size-3.5" />
            {jurisdiction_tags.length}
          </span>
        )}
      </span>
    ),
  },
]

const addReadyClauses = (workspaceId: string) =>
  write({
    run: async () => {
      // The workspace comes after the spread, so it wins over a workspace_id that a ready clause
      // might bring along.
      const rows = (await loadReadyClauses()).map((clause) => ({
        ...clause,
        workspace_id: workspaceId,
      }))
      // Counts the rows that came back from the insert, not those sent, so the message tells what
      // was added.
      return dataOf(await supabase.from('pactora_clauses').insert(rows).select('id'))?.length ?? 0
    },
    changes: ['pactora_clauses'],
    success: (count) => `${count} clauses added`,
    failure: 'Failed to create clause',
  })

/** The company's own wordings, ready to be put into contracts. */
export default function ClauseLibrary() {
  const { workspaceId, canEdit } = usePactora()
  const { detail: openedId, open } = useFrame()
  const { query, rows } = clauses.useList(workspaceId)
  const ai = useContractAi()
  const [search, setSearch] = useState('')
  const [type, setType] = useState('')
  // A clause opens the form for it and 'new' opens an empty one; undefined leaves the choice to
  // the id in the frame.
  const [edited, setEdited] = useState<ContractClause | 'new'>()
  // Holds the whole clause, so the panel can show its title before there is a result.
  const [analyzed, setAnalyzed] = useState<ContractClause>()
  // The local choice goes before the frame's id. That id finds nothing until the rows have loaded,
  // and then the dialog opens by itself. The dialog's key follows from this value, so going from
  // one clause to another starts with a fresh form.
  const opened = edited ?? rows.find(({ id }) => id === openedId)
  // Stays undefined until there is data, so that waiting isn't taken for a search without matches.
  // Type and search must both agree, and an unset type lets every clause through.
  const shown = useMemo(
    () =>
      query.data?.filter(
        (clause) =>
          (!type || clause.clause_type === type) &&
          matchesSearch(search, [clause.title, clause.body, typeOf(clause)]),
      ),
    [query.data, search, type],
  )

  const add: Command = {
    id: 'clause.add',
    label: 'Add Clause',
    icon: Plus,
    available: canEdit && Boolean(workspaceId),
    run: () => setEdited('new'),
  }
  useCommands([add])
  // Each id carries the clause's own id, so the commands of two rows never share one.
  const commandsOf = (clause: ContractClause): Command[] => [
    { id: `clause.edit.${clause.id}`, label: 'Edit', icon: Pencil, run: () => setEdited(clause) },
    {
      id: `clause.copy.${clause.id}`,
      label: 'Duplicate',
      icon: Copy,
      run: () => {
        const { title, body, clause_type, risk_level, jurisdiction_tags, workspace_id } = clause
        // The marks for standard and fallback are not carried over: the copy takes the wording,
        // type, risk and jurisdictions, but not the role of the clause it came from.
        const words = { title: `${title} (Copy)`, body, clause_type, risk_level }
        return clauses.add({ ...words, jurisdiction_tags, workspace_id })
      },
    },
    {
      id: `clause.analyze.${clause.id}`,
      label: 'Analyze risk',
      icon: Sparkles,
      run: async () => {
        // Set before the wait, so that the panel can show its spinner while the analysis runs.
        setAnalyzed(clause)
        const analysis = await ai.analyzeClause(clause)
        // Without a result the stored level stays as it was. The explanation and suggestions are
        // not saved with the clause.
        if (analysis) await clauses.update({ id: clause.id, risk_level: analysis.risk_level })
      },
    },
    {
      id: `clause.delete.${clause.id}`,
      label: 'Delete',
      icon: Trash2,
      destructive: true,
      run: async () => {
        const agreed = await confirm({
          title: `Delete “${clause.title}”?`,
          description: 'Contracts that hold its words keep them.',
          confirmLabel: 'Delete',
          destructive: true,
        })
        if (agreed) await clauses.remove(clause.id)
      },
    },
  ]
  // Unlike the analysis of a single clause, this opens no panel; its progress shows in the bar
  // above the table.
  const analyzeMany = async (chosen: ContractClause[]) => {
    const found = await ai.analyzeMultipleClauses(chosen)
    // Passes on only the clauses that got a result: with five chosen and three found, three are
    // rated and the other two keep their level.
    await rateClauses(
      chosen.filter(({ id }) => found.has(id)),
      (id) => found.get(id)?.risk_level,
    )
  }

  return (
    <>
      <Toolbar>
        <SearchField label="Search clauses" value={search} onValueChange={setSearch} />
        <Select
          aria-label="Type"
          className="w-48"
          value={type}
          onValueChange={setType}
          options={[
            { value: '', label: 'Any type' },
            ...Object.entries(clauseTypeLabels).map(([value, label]) => ({ value, label })),
          ]}
        />
        {canEdit && <CommandButton command={add} variant="default" className="ml-auto" />}
      </Toolbar>
      {ai.batchProgress && (
        <Progress
          label="Analyzing clauses"
          value={ai.batchProgress.done}
          max={ai.batchProgress.total}
        />
      )}
      {analyzed && (
        <ClauseAnalysisPanel
          title={analyzed.title}
          analysis={ai.analysisResults.get(analyzed.id)}
          isLoading={ai.isAnalyzing}
          onClose={() => setAnalyzed(undefined)}
        />
      )}
      <DataTable
        label="Clauses"
        columns={columns}
        rows={shown}
        query={query}
        rowId={idOf}
        defaultSort={{ column: 'type', direction: 'asc' }}
        onOpen={canEdit ? setEdited : undefined}
        rowCommands={canEdit ? commandsOf : undefined}
        selectionCommands={
          canEdit
            ? (chosen) => [
                {
                  id: 'clauses.analyze',
                  label: 'Analyze risk',
                  icon: Sparkles,
                  run: () => analyzeMany(chosen),
                },
              ]
            : undefined
        }
        empty={
          rows.length > 0 ? (
            <EmptyState icon={SearchX} title="No clauses found" />
          ) : (
            <EmptyState
              icon={Library}
              title="No clauses yet"
              description="Build your clause library with reusable, risk-scored clauses for faster contract drafting."
              command={canEdit && add}
              {...(canEdit &&
                workspaceId && {
                  secondaryAction: {
                    label: 'Begin with the usual ones',
                    // Offered only while the library has no clauses at all. The choice of empty
                    // state looks at rows and not at shown, so a search without matches doesn't
                    // suggest adding the usual ones.
                    onClick: () => addReadyClauses(workspaceId),
                  },
                })}
            />
          )
        }
      />
      {rows.length > 0 && <ClauseLibraryCharts clauses={shown ?? rows} />}
      {opened && workspaceId && canEdit && (
        <ClauseDialog
          key={opened === 'new' ? 'new' : opened.id}
          workspaceId={workspaceId}
          clause={opened === 'new' ? undefined : opened}
          onClose={() => {
            // Clearing the local choice isn't enough if the dialog came from the frame: with
            // openedId still set, opened would find the same row again and the dialog would stay.
            // A dialog opened from the table has no such id and needs no change of place.
            setEdited(undefined)
            if (openedId) open('clauses')
          }}
        />
      )}
    </>
  )
}
