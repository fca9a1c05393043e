import { openTestBackend } from '../../tests/ground/backend.ts'
import type { Figure } from '../bench.ts'
import { medianTime } from '../median.ts'

/** Lists through the whole REST interface, signed in and under row rules. */
export default async function benchBackend(): Promise<Figure[]> {
  const backend = await openTestBackend()
  const ann = await backend.user('ann')
  const companyId = await backend.company(ann, await backend.workspace(ann))
  await backend.context.engine.asOwner((db) =>
    db.query(
      `insert into public.sharewick_shareholders (company_id, name, shares)
       select $1, 'Holder ' || n, n from generate_series(1, 100000) n`,
      [companyId],
    ),
  )
  await backend.context.engine.asOwner((db) => db.query('analyze public.sharewick_shareholders'))

  const list = (size: number) =>
    ann.client
      .from('sharewick_shareholders')
      .select()
      .eq('company_id', companyId)
      .order('shares', { ascending: false })
      .order('id')
      .range(0, size - 1)
  const through = await medianTime(() => list(1000))
  const direct = await medianTime(() =>
    backend.context.engine.as({ role: 'authenticated', claims: { sub: ann.id } }, (db) =>
      db.query(
        'select * from public.sharewick_shareholders where company_id = $1 order by shares desc, id limit 1000',
        [companyId],
      ),
    ),
  )
  const page = await medianTime(() => list(50))
  await backend.close()
  return [
    {
      what: 'A list of 1,000 rows, against the same query in the engine',
      measured: `${(through / direct).toFixed(2)} times`,
      promised: 'at most 1.5 times',
    },
    {
      what: 'A filtered, ordered page of 50 from 100,000 rows',
      measured: `${page.toFixed(1)} ms`,
      promised: 'under 10 ms',
    },
  ]
}
