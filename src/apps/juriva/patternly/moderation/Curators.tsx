/*
 * Shows the people listed in the curators table and lets a super-administrator add or remove them.
 * One query brings both the right to appoint and the user ids, so the page decides between the
 * controls and a plain notice from a single result. Names are looked up separately from those ids.
 * Adding and removing insert or delete a row through a shared helper that names the table as
 * changed, the same one that the query declares.
 */
import { useQuery } from '@tanstack/react-query'
import { ShieldCheck, UserMinus } from 'lucide-react'
import { supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { PeopleInput } from '#core/talk/PeopleInput.tsx'
import { usePeople } from '#core/talk/usePeople.ts'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'

const curators = tableQuery({
  key: ['patternly-curators'],
  tables: ['patternly_curators'],
  // Asks for the right first and then for the rows, oldest appointment first. The answer is
  // reduced to plain user ids, and missing data becomes an empty list, so the view can map over
  // people without a check.
  read: async () => ({
    mayAppoint: await callDatabase('is_super_admin', {}),
    people: (
      dataOf(await supabase.from('patternly_curators').select('user_id').order('created_at')) ?? []
    ).map(({ user_id }) => user_id),
  }),
})

/**
 * Runs one write on the table. The success text is required here, so each appointment or removal
 * says what was done.
 */
const change = (run: () => PromiseLike<{ error: unknown }>, success: string) =>
  write({
    run: async () => {
      const { error } = await run()
      // Supabase hands a refusal back as a value; thrown, it reaches write as a failure.
      if (error) throw error
    },
    changes: ['patternly_curators'],
    success,
  })

/** Who keeps the marketplace. Super-administrators appoint them. */
export function Curators() {
  const query = useQuery(curators)
  // Hooks must run on each render, also before the query has answered, hence the empty list until
  // then.
  const nameOf = usePeople(query.data?.people ?? [])
  // Starts a new query with each call. The input for appointing keeps an empty value and takes the
  // first id it is handed; an empty selection leaves that id undefined, and nothing is written.
  const rows = () => supabase.from('patternly_curators')
  return (
    <QueryView query={query} failure="The curators could not be loaded.">
      {({ mayAppoint, people }) =>
        mayAppoint ? (
          <div className="flex max-w-md flex-col gap-3">
            <PeopleInput
              aria-label="Appoint a curator"
              value={[]}
              without={people}
              onChange={([user_id]) =>
                user_id && void change(() => rows().insert({ user_id }), 'Curator appointed')
              }
            />
            {people.length === 0 && (
              <EmptyHint
                icon={ShieldCheck}
                title="No curators yet"
                hint="Until you appoint somebody, super-administrators decide what is published."
              />
            )}
            <ul className="flex flex-col divide-y rounded-lg border empty:hidden">
              {people.map((id) => (
                <li key={id} className="flex items-center justify-between px-3 py-1.5">
                  {nameOf(id).name}
                  <IconButton
                    icon={UserMinus}
                    size="icon-sm"
                    label={`Remove ${nameOf(id).name}`}
                    onClick={() =>
                      void change(() => rows().delete().eq('user_id', id), 'Curator removed')
                    }
                  />
                </li>
              ))}
            </ul>
          </div>
        ) : (
          <Notice>Super-administrators appoint curators.</Notice>
        )
      }
    </QueryView>
  )
}
