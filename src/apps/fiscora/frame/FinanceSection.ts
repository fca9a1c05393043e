import type { ComponentType, ReactNode } from 'react'
import type { AppView } from '#core/frame/appViews.ts'
import type { ModuleTraits } from '../modules/modules.ts'
import type { Place } from './places.ts'

type Load = () => Promise<{ default: ComponentType }>

/**
 * A section of the app, as the `views.ts` of its folder lists it. Its name, sign, area and place in the
 * sidebar come from `places.ts`; whatever is said here goes before that.
 */
export interface FinanceSection
  extends Partial<Omit<Place, 'key'>>,
    Pick<AppView, 'isFull' | 'ownsTitle' | 'isUnlisted'>,
    ModuleTraits {
  key: string
  load?: Load
  /** In place of one screen: its parts, each under an address of its own. */
  tabs?: readonly { key: string; label: string; load: Load }[]
  /** Shown while its code loads, in the shape of what comes. */
  skeleton?: ReactNode
  /** The heading under which a section stands that `places.ts` doesn't know. */
  group?: string
}
