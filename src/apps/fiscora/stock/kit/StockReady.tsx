import type { ReactNode } from 'react'
import { useItems } from '../items/useItems.ts'
import { useWarehouses } from './pickers.tsx'
import { useStockLocations } from './stock.ts'
import { useDefaultAccounts } from './useDefaultAccounts.ts'

/** Dialogs begin with the usual accounts and warehouse, so they open once these are read. */
export function StockReady({ children }: { children: ReactNode }) {
  const waiting = [
    useItems().isLoading,
    useWarehouses().isLoading,
    useStockLocations().query.isLoading,
    useDefaultAccounts().isLoading,
  ]
  return waiting.some(Boolean) ? null : children
}
