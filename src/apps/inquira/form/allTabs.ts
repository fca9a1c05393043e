import type { ComponentType } from 'react'
import { lazyView } from '#core/ui/lazyView.ts'
import type { Form, FormChange } from '../records/forms.ts'

export interface FormTabProps {
  form: Form
  /** Missing for those who only read the form. */
  update?: (change: FormChange) => unknown
  /** What follows the tab in the address. */
  detail: string
}

export interface FormTab {
  key: string
  label: string
  /** Stands after those with a lower one. */
  place: number
  /** It scrolls by itself. */
  isFull?: boolean
  load: () => Promise<{ default: ComponentType<FormTabProps> }>
}

const modules = import.meta.glob<FormTab[]>('../*/formTabs.ts', { eager: true, import: 'tabs' })

/** What a form's page shows, one tab beside the other. Each feature lists its own. */
export const formTabs = Object.values(modules)
  .flat()
  .filter(Boolean)
  .sort((a, b) => a.place - b.place)
  .map(({ load, ...tab }) => ({ ...tab, Screen: lazyView(load) }))
