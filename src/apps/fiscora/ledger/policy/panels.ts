import { BookOpenCheck, FileText, Landmark, ListChecks } from 'lucide-react'
import type { FinancePanel } from '../../settings/FinancePanel.ts'

export default [
  {
    key: 'accounting-policy',
    label: 'Accounting policy',
    group: 'accounting',
    icon: BookOpenCheck,
    description: 'Closed periods, approval of entries, system accounts and dimensions.',
    keywords: ['basis', 'accrual', 'cash', 'lock', 'approval', 'retained earnings', 'rounding'],
    load: () => import('./AccountingPolicyPanel.tsx'),
  },
  {
    key: 'default-accounts',
    label: 'Default accounts',
    group: 'accounting',
    icon: ListChecks,
    description: 'Where documents post when they name no account.',
    keywords: ['mapping', 'receivables', 'payables', 'sales', 'inventory', 'tax account'],
    load: () => import('./DefaultAccountsPanel.tsx'),
  },
  {
    key: 'document-templates',
    label: 'Document templates',
    group: 'sales',
    icon: FileText,
    description: 'The look and the texts of invoices and other documents.',
    keywords: ['invoice design', 'logo', 'footer', 'terms', 'email', 'watermark', 'brand colour'],
    load: () => import('./DocumentTemplatesPanel.tsx'),
  },
  {
    key: 'banking-defaults',
    label: 'Banking defaults',
    group: 'banking',
    icon: Landmark,
    description: 'Accounts for fees and interest, statement files and matching.',
    keywords: ['clearing', 'reconciliation', 'csv', 'ofx', 'match', 'rules', 'tolerance'],
    load: () => import('./BankingDefaultsPanel.tsx'),
  },
] satisfies FinancePanel[]
