import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { AlertFilters } from '#lib/banking/alerts/alertFilters.ts'
import {
  createSavedAlertView,
  parseSavedAlertView,
  savedViewRefusals,
} from '#lib/banking/alerts/savedAlertViews.ts'
import { readList } from '#lib/read.ts'
import { financeToast } from '../../../kit/financeToast.ts'

/** Filters that someone has named, for a company on this device. */
export function useSavedAlertViews(companyId: string, userId: string | undefined) {
  const [views, store] = useStoredValue(`fiscora-alert-views:${companyId}:${userId}`, (stored) =>
    readList(stored)
      .map(parseSavedAlertView)
      .filter((view) => view !== undefined),
  )
  return {
    views,
    create(name: string, filters: AlertFilters): boolean {
      const result = createSavedAlertView(views, { name, filters })
      if (result.ok) store([...result.views])
      else financeToast.error(savedViewRefusals[result.reason])
      return result.ok
    },
    remove: (id: string) => store(views.filter((view) => view.id !== id)),
  }
}
