import { orvaneAppIcon as OrvaneIcon } from '#core/apps/appIcons.tsx'
import { pageSettings } from '#core/data/pageSettings.ts'
import { ProductMark } from '#core/ui/ProductMark.tsx'

/** The equity workspace is a product of its own; every other page belongs to the suite. */
export const isEquityProduct = () => pageSettings().target === 'sharewick'

export const productName = () => (isEquityProduct() ? 'Sharewick' : 'Orvane')

/** The sign of the product that this page is. */
export function ProductSign({ className }: { className?: string }) {
  const Sign = isEquityProduct() ? ProductMark : OrvaneIcon
  return <Sign className={className} />
}
