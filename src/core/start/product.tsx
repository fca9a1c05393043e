import type { ComponentType } from 'react'
import { fiscoraAppIcon, orvaneAppIcon } from '#core/apps/appIcons.tsx'
import { pageSettings } from '#core/data/pageSettings.ts'
import { ProductMark } from '#core/ui/ProductMark.tsx'

interface Product {
  name: string
  /** What an account is good for, where people make one. */
  account: string
  Sign: ComponentType<{ className?: string }>
}

const suite: Product = {
  name: 'Orvane',
  account: 'One account for all apps, and for every company that you work with.',
  Sign: orvaneAppIcon,
}

/** Those that stand alone, by their target; every other page belongs to the suite. */
const products: Partial<Record<string, Product>> = {
  sharewick: {
    name: 'Sharewick',
    account: 'One account for every company whose equity you keep or hold.',
    Sign: ProductMark,
  },
  fiscora: {
    name: 'Fiscora',
    account: 'One account for every company whose books you keep.',
    Sign: fiscoraAppIcon,
  },
}

const product = () => products[pageSettings().target] ?? suite

export const isEquityProduct = () => pageSettings().target === 'sharewick'

export const productName = () => product().name
export const accountLine = () => product().account

/** The sign of the product that this page is. */
export function ProductSign({ className }: { className?: string }) {
  const { Sign } = product()
  return <Sign className={className} />
}
