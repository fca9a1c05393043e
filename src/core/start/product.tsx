import type { ComponentType } from 'react'
import { fiscoraAppIcon, orvaneAppIcon } from '#core/apps/appIcons.tsx'
import { pageSettings } from '#core/data/pageSettings.ts'
import { ProductMark } from '#core/ui/ProductMark.tsx'

interface Product {
  name: string
  Sign: ComponentType<{ className?: string }>
}

const suite: Product = { name: 'Orvane', Sign: orvaneAppIcon }

/** Those that stand alone, by their target; every other page belongs to the suite. */
const products: Partial<Record<string, Product>> = {
  sharewick: { name: 'Sharewick', Sign: ProductMark },
  fiscora: { name: 'Fiscora', Sign: fiscoraAppIcon },
}

const product = () => products[pageSettings().target] ?? suite

export const isEquityProduct = () => pageSettings().target === 'sharewick'

export const productName = () => product().name

/** The sign of the product that this page is. */
export function ProductSign({ className }: { className?: string }) {
  const { Sign } = product()
  return <Sign className={className} />
}
