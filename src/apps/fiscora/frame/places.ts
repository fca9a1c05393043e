import {
  ArrowLeftRight,
  BadgeDollarSign,
  BadgePercent,
  Banknote,
  BellRing,
  BookOpen,
  Boxes,
  ChartNoAxesCombined,
  CheckCheck,
  CircleDollarSign,
  ClipboardCheck,
  ClipboardList,
  Clock,
  Contact,
  CreditCard,
  FileClock,
  FileInput,
  FileMinus,
  FileOutput,
  FileSpreadsheet,
  FileText,
  FolderKanban,
  HandCoins,
  History,
  IdCard,
  Landmark,
  LayoutDashboard,
  ListTree,
  Lock,
  Map as MapIcon,
  Package,
  PackageCheck,
  PiggyBank,
  Receipt,
  ReceiptText,
  RefreshCw,
  Repeat,
  Route,
  Scale,
  ScrollText,
  ShoppingCart,
  SlidersHorizontal,
  SquareCheckBig,
  Store,
  Tags,
  Truck,
  Undo2,
  Users,
  WalletCards,
  Warehouse,
} from 'lucide-react'
import type { Icon } from '#core/ui/icon.ts'
import type { FinanceArea } from '../access/capabilities.ts'

/** A place of the product as people find it: its name, its sign, and the area of the books it belongs to. */
export interface Place {
  key: string
  label: string
  icon: Icon
  area: FinanceArea
}

interface PlaceGroup {
  label?: string
  places: readonly Place[]
}

const group = (
  label: string | undefined,
  area: FinanceArea,
  places: readonly [key: string, label: string, icon: Icon, area?: FinanceArea][],
): PlaceGroup => ({
  label,
  places: places.map(([key, name, icon, own]) => ({ key, label: name, icon, area: own ?? area })),
})

/**
 * The order of the sidebar. A place shows once a folder lists a screen for it in its `views.ts`, so this
 * only has to change when the product gets a place that nobody thought of.
 */
export const placeGroups: readonly PlaceGroup[] = [
  group(undefined, 'reports', [['dashboard', 'Dashboard', LayoutDashboard]]),
  group('Sales', 'sales', [
    ['customers', 'Customers', Contact],
    ['estimates', 'Estimates', FileClock],
    ['sales-orders', 'Sales Orders', ClipboardList],
    ['invoices', 'Invoices', FileText],
    ['recurring-invoices', 'Recurring Invoices', Repeat],
    ['payments', 'Payments Received', HandCoins],
    ['credit-notes', 'Credit Notes', FileMinus],
    ['retainers', 'Retainers', PiggyBank],
    ['delivery-notes', 'Delivery Notes', FileOutput],
    ['packages', 'Packages', Package],
    ['sales-returns', 'Returns', Undo2],
    ['customer-statements', 'Statements', ScrollText],
    ['payment-reminders', 'Reminders', BellRing],
    ['commissions', 'Commissions', BadgeDollarSign],
  ]),
  group('Purchases', 'purchases', [
    ['vendors', 'Vendors', Store],
    ['purchase-orders', 'Purchase Orders', ShoppingCart],
    ['goods-receipts', 'Goods Receipts', PackageCheck],
    ['bills', 'Bills', ReceiptText],
    ['recurring-bills', 'Recurring Bills', Repeat],
    ['vendor-credits', 'Vendor Credits', FileInput],
    ['bill-payments', 'Bill Payments', CreditCard],
    ['expenses', 'Expenses', Receipt, 'expenses'],
    ['mileage', 'Mileage', Route, 'expenses'],
    ['reimbursements', 'Reimbursements', WalletCards],
    ['approvals', 'Approvals', CheckCheck],
  ]),
  group('Inventory', 'purchases', [
    ['items', 'Items', Tags],
    ['stock', 'Stock', Boxes],
    ['transfers', 'Transfers', Truck],
    ['adjustments', 'Adjustments', SlidersHorizontal],
    ['stock-counts', 'Stocktakes', ClipboardCheck],
    ['warehouses', 'Warehouses', Warehouse],
  ]),
  group('Banking', 'banking', [
    ['bank-accounts', 'Bank Accounts', Landmark],
    ['transactions', 'Transactions', ArrowLeftRight],
    ['reconciliation', 'Reconciliation', SquareCheckBig],
    ['bank-rules', 'Bank Rules', ListTree],
    ['cheques', 'Cheques', Banknote],
    ['loans', 'Loans', CircleDollarSign],
  ]),
  group('Accounting', 'accounting', [
    ['chart-of-accounts', 'Chart of Accounts', BookOpen],
    ['journal-entries', 'Journal Entries', FileSpreadsheet],
    ['recurring-journals', 'Recurring Journals', RefreshCw],
    ['dimensions', 'Dimensions', MapIcon],
    ['tax', 'Tax', BadgePercent],
    ['currencies', 'Currencies', Scale],
    ['period-locks', 'Period Locks', Lock],
    ['audit-trail', 'Audit Trail', History],
  ]),
  group('People', 'payroll', [
    ['employees', 'Employees', IdCard],
    ['pay-runs', 'Pay Runs', Users],
  ]),
  group('Projects', 'sales', [
    ['projects', 'Projects', FolderKanban],
    ['time-tracking', 'Time Tracking', Clock],
  ]),
  group('Reports', 'reports', [
    ['reports', 'Reports', ChartNoAxesCombined],
    ['budgets', 'Budgets', PiggyBank],
  ]),
]
