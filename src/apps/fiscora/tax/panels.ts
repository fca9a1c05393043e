import { BadgePercent, FileCheck2 } from 'lucide-react'
import type { FinancePanel } from '../settings/FinancePanel.ts'

export default [
  {
    key: 'tax',
    label: 'Tax',
    group: 'accounting',
    icon: BadgePercent,
    description: 'The rates that documents use, with their accounts, and where you are registered.',
    keywords: ['vat', 'gst', 'sales tax', 'rate', 'withholding', 'reverse charge', 'registration'],
    load: () => import('./TaxPanel.tsx'),
  },
  {
    key: 'einvoicing',
    label: 'E-invoicing',
    group: 'accounting',
    icon: FileCheck2,
    description: 'What your tax authority wants to find on invoices.',
    keywords: ['zatca', 'qr code', 'vat number', 'regime'],
    load: () => import('./EinvoicingPanel.tsx'),
  },
] satisfies FinancePanel[]
