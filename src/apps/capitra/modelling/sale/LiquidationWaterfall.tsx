import { WithEquity } from '../equity/WithEquity.tsx'
import { SaleAtPrice } from './SaleAtPrice.tsx'

/** Who gets what when the company is sold at a price. */
export default function LiquidationWaterfall() {
  return <WithEquity>{(equity) => <SaleAtPrice key={equity.id} equity={equity} />}</WithEquity>
}
