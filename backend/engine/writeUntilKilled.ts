/** A process for the test of durability: writes rows and reports each one that was confirmed. */
import { openEngine } from './openEngine.ts'

const [, , folder, snapshot] = process.argv
const engine = await openEngine({ folder, snapshot })
await engine.asOwner((db) => db.exec('create table written (n int)'))
for (let count = 1; ; count += 1) {
  await engine.asOwner((db) => db.query('insert into written values ($1)', [count]))
  process.send?.(count)
}
