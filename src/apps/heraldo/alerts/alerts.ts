/*
 * Defines the alert rules and alert notifications of a workspace as record lists, and turns the
 * metric and severity texts in them into labels, icons and tones. The realtime hook listens for
 * inserted notifications, refreshes both tables and shows a toast marked through severityOf.
 * Marking a notification as read is a separate write on the same table.
 */
import { Activity, Ban, Mail, MousePointerClick, ShieldAlert, UserMinus } from 'lucide-react'
import { useEffect } from 'react'
import { type Row, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { refreshTables } from '#core/data/queries.ts'
import { defineRecords } from '#core/data/records.ts'
import { write } from '#core/data/write.ts'
import type { Tone } from '#core/ui/Badge.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { toast } from '#core/ui/toast.tsx'

export type AlertRule = Row<'heraldo_alert_rules'>
export type AlertNotification = Row<'heraldo_alert_notifications'>

export const alertRules = defineRecords({
  table: 'heraldo_alert_rules',
  key: 'heraldo-alert-rules',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  messages: { added: 'Alert rule created', removed: 'Alert rule deleted' },
})

/**
 * Newest first and capped at 100, so the cap cuts off the oldest notifications.
 */
export const alertNotifications = defineRecords({
  table: 'heraldo_alert_notifications',
  key: 'heraldo-alert-notifications',
  scope: 'workspace_id',
  order: [['created_at', 'desc']],
  atMost: 100,
})

export const alertMetrics: { value: string; label: string; icon: Icon }[] = [
  { value: 'bounce_rate', label: 'Bounce rate', icon: Ban },
  { value: 'complaint_rate', label: 'Complaint rate', icon: ShieldAlert },
  { value: 'unsubscribe_rate', label: 'Unsubscribe rate', icon: UserMinus },
  { value: 'delivery_rate', label: 'Delivery rate', icon: Mail },
  { value: 'open_rate', label: 'Open rate', icon: Mail },
  { value: 'click_rate', label: 'Click rate', icon: MousePointerClick },
]
/**
 * A metric that is not in the list still gets a usable entry: its raw text serves as value and
 * label, with a general icon.
 */
export const metricOf = (metric: string) =>
  alertMetrics.find(({ value }) => value === metric) ?? {
    value: metric,
    label: metric,
    icon: Activity,
  }

export const severities: Record<string, { label: string; tone: Tone; mark: string }> = {
  critical: { label: 'Critical', tone: 'destructive', mark: '🚨' },
  warning: { label: 'Warning', tone: 'warning', mark: '⚠️' },
  info: { label: 'Info', tone: 'primary', mark: 'ℹ️' },
}
/**
 * Any severity other than the three keys counts as info, so callers need no check of their own.
 */
export const severityOf = (severity: string) => severities[severity] ?? severities.info!

export const markAlertRead = (id: string) =>
  write({
    run: async () => {
      const rows = supabase.from('heraldo_alert_notifications').update({ is_read: true })
      // With single(), an id that matches no row comes back as an error. A bare update that
      // touches no row would count as a success.
      dataOf(await rows.eq('id', id).select('id').single())
    },
    changes: ['heraldo_alert_notifications'],
  })

/** Announces each new alert of a workspace as it comes. */
export function useAlertNotificationsRealtime(workspaceId: string | undefined) {
  useEffect(() => {
    // Without a workspace there is nothing to filter on, so no channel is opened. The effect runs
    // again once the id arrives.
    if (!workspaceId) return
    // Only inserts are listened for, so marking an alert as read, which is an update, raises no
    // toast. The filter limits the events to this workspace.
    const channel = supabase
      .channel(`alert-notifs-${workspaceId}`)
      .on(
        'postgres_changes',
        {
          event: 'INSERT',
          schema: 'public',
          table: 'heraldo_alert_notifications',
          filter: `workspace_id=eq.${workspaceId}`,
        },
        ({ new: alert }) => {
          const { severity, title, message } = alert as AlertNotification
          void refreshTables(['heraldo_alert_notifications', 'heraldo_alert_rules'])
          toast.message(`${severityOf(severity).mark} ${title}`, { description: message })
        },
      )
      .subscribe()
    // Runs on unmount and before the effect starts again for another workspace, so alerts of the
    // previous one stop arriving.
    return () => void supabase.removeChannel(channel)
  }, [workspaceId])
}
