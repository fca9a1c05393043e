import { Banknote, HandCoins, Landmark, Receipt, TrendingUp } from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import type { AccountType } from '#lib/ledger/accounts.ts'

interface TypeLook {
  label: string
  icon: Icon
  iconColor: string
  /** The same, dark or light enough to read figures in. */
  textColor: string
  tileColor: string
}

export const accountTypeLooks: Record<AccountType, TypeLook> = {
  asset: {
    label: 'Assets',
    icon: Landmark,
    iconColor: 'text-chart-1',
    textColor: 'text-[color-mix(in_oklab,var(--chart-1)_55%,var(--foreground))]',
    tileColor: 'bg-chart-1/12',
  },
  liability: {
    label: 'Liabilities',
    icon: HandCoins,
    iconColor: 'text-chart-2',
    textColor: 'text-[color-mix(in_oklab,var(--chart-2)_55%,var(--foreground))]',
    tileColor: 'bg-chart-2/12',
  },
  equity: {
    label: 'Equity',
    icon: Banknote,
    iconColor: 'text-chart-3',
    textColor: 'text-[color-mix(in_oklab,var(--chart-3)_55%,var(--foreground))]',
    tileColor: 'bg-chart-3/12',
  },
  revenue: {
    label: 'Revenue',
    icon: TrendingUp,
    iconColor: 'text-chart-4',
    textColor: 'text-[color-mix(in_oklab,var(--chart-4)_55%,var(--foreground))]',
    tileColor: 'bg-chart-4/12',
  },
  expense: {
    label: 'Expenses',
    icon: Receipt,
    iconColor: 'text-chart-5',
    textColor: 'text-[color-mix(in_oklab,var(--chart-5)_55%,var(--foreground))]',
    tileColor: 'bg-chart-5/12',
  },
}
