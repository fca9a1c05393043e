import { WithEquity } from '../equity/WithEquity.tsx'
import { SimulatedRound } from './SimulatedRound.tsx'

/** What the round would do to everyone's shares, on whatever terms somebody tries. */
export default function RoundSimulator() {
  return <WithEquity>{(equity) => <SimulatedRound key={equity.id} equity={equity} />}</WithEquity>
}
