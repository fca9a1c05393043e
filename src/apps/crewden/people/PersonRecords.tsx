/*
 * Shows the records about one person, with a tab for each kind that has some. A first query
 * fetches only the counts, by table name; they decide which tabs exist. The records themselves are
 * left to ModulePage, which is mounted for the open tab alone and told whom they are about.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Tabs } from '#core/ui/Tabs.tsx'
import { capitalize } from '#lib/text.ts'
import { ModulePage } from '../parts/ModulePage.tsx'
import { allModules } from '../records/allModules.ts'
import type { Module } from '../records/module.ts'

/**
 * The query names the table of every module, because a record in any of them can change the
 * counts.
 */
const countsOf = (id: string) =>
  tableQuery({
    key: ['crewden-records-of', id],
    tables: allModules.map(({ table }) => table),
    read: async () =>
      (await callDatabase('crewden_records_of', { p_id: id })) as Record<string, number>,
  })

/** Everything that is kept of somebody, by kind. */
export function PersonRecords({ id }: { id: string }) {
  const query = useQuery(countsOf(id))
  const [chosen, setChosen] = useState<string>()
  return (
    <Section title="Records">
      <QueryView query={query}>
        {(counts) => {
          // Keeps modules with a count above zero, and of several that share a table only the
          // first, because the table name serves as the tab's value and has to be unique. With
          // tables a, b, a and counts of 2 for a and 0 for b, one tab remains: the first module of
          // a.
          const kinds = allModules.filter(
            (module, at) =>
              counts[module.table] &&
              allModules.findIndex(({ table }) => table === module.table) === at,
          )
          // Falls back to the first kind when nothing is chosen yet, or when the chosen one has no
          // records left. With no kinds at all it is undefined, which the next line catches.
          const open = kinds.find(({ table }) => table === chosen) ?? kinds[0]
          if (!open) return <p className="text-muted-foreground">Nothing is kept here yet.</p>
          return (
            <>
              <Tabs
                label="Kinds of record"
                value={open.table}
                onValueChange={setChosen}
                className="overflow-x-auto"
                tabs={kinds.map((module) => ({
                  value: module.table,
                  label: (
                    <>
                      {nameOfKind(module)}
                      <span className="font-normal text-muted-foreground text-xs tabular-nums">
                        {counts[module.table]}
                      </span>
                    </>
                  ),
                }))}
              />
              <ModulePage key={open.table} module={open} aboutId={id} />
            </>
          )
        }}
      </QueryView>
    </Section>
  )
}

/**
 * Adds an s unless the module brings its own plural, so the noun "loan" becomes "Loans". It may
 * stand below the component because it is called only while drawing, after the module has loaded.
 */
const nameOfKind = ({ noun, plural }: Module) => capitalize(plural ?? `${noun}s`)
