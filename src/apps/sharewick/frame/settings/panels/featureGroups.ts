import {
  Bell,
  Calculator,
  Camera,
  ChartSpline,
  FileText,
  Folder,
  Gavel,
  Globe,
  type LucideIcon,
  ScrollText,
  ShieldCheck,
  SlidersHorizontal,
  TrendingUp,
  Upload,
  Users,
} from 'lucide-react'
import type { FeatureKey } from '../equitySettings.ts'

interface FeatureGroup {
  label: string
  features: { key: FeatureKey; label: string; description: string; icon: LucideIcon }[]
}

export const featureGroups: readonly FeatureGroup[] = [
  {
    label: 'Instruments and team',
    features: [
      {
        key: 'safes',
        label: 'SAFEs and notes',
        description: 'Money that turns into shares later, and how it converts.',
        icon: ScrollText,
      },
      {
        key: 'employeeHub',
        label: 'Employee Equity Hub',
        description: 'What each grant means for the person who holds it.',
        icon: Users,
      },
    ],
  },
  {
    label: 'Planning',
    features: [
      {
        key: 'scenarios',
        label: 'Scenarios',
        description: 'What the next rounds would do to everyone’s part.',
        icon: SlidersHorizontal,
      },
      {
        key: 'waterfall',
        label: 'Exit waterfall',
        description: 'Who receives what when the company is sold.',
        icon: TrendingUp,
      },
      {
        key: 'equityCalc',
        label: 'Equity calculator',
        description: 'What a grant could be worth.',
        icon: Calculator,
      },
      {
        key: 'analytics',
        label: 'Insights',
        description: 'What stands out in the figures.',
        icon: ChartSpline,
      },
    ],
  },
  {
    label: 'Governance',
    features: [
      {
        key: 'board',
        label: 'Board',
        description: 'Directors, their terms and what they decide.',
        icon: Gavel,
      },
      {
        key: 'alerts',
        label: 'Compliance overview',
        description: 'What needs attention, and by when.',
        icon: Bell,
      },
      {
        key: 'valuations',
        label: 'Valuations',
        description: 'What a share is worth, and how long that holds.',
        icon: ShieldCheck,
      },
      {
        key: 'snapshots',
        label: 'Snapshots',
        description: 'The cap table as it was on a day.',
        icon: Camera,
      },
    ],
  },
  {
    label: 'Documents and sharing',
    features: [
      {
        key: 'documents',
        label: 'Data room',
        description: 'The company’s papers in one place.',
        icon: Folder,
      },
      {
        key: 'docStudio',
        label: 'Document studio',
        description: 'Agreements made from templates.',
        icon: FileText,
      },
      {
        key: 'portal',
        label: 'Investor portal',
        description: 'What investors see, and the public profile.',
        icon: Globe,
      },
      {
        key: 'importExport',
        label: 'Files and backup',
        description: 'Your data, in and out.',
        icon: Upload,
      },
    ],
  },
]
