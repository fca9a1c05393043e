import { useStoredValue } from '#core/frame/useStoredValue.ts'
import type { AlertFilters } from '#lib/banking/alerts/alertFilters.ts'
import {
  createSavedAlertView,
  parseSavedAlertView,
  renameSavedAlertView,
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
  const keep = (
    result: ReturnType<typeof createSavedAlertView> | ReturnType<typeof renameSavedAlertView>,
  ): boolean => {
    if (result.ok) store([...result.views])
    else financeToast.error(savedViewRefusals[result.reason])
    return result.ok
  }
  return {
    views,
    create: (name: string, filters: AlertFilters) =>
      keep(createSavedAlertView(views, { name, filters })),
    rename: (id: string, name: string) => keep(renameSavedAlertView(views, id, name)),
    remove: (id: string) => store(views.filter((view) => view.id !== id)),
  }
}
