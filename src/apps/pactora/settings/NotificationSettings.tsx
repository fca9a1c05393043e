/*
 * Lays out the notification settings: switches for single emails, waiting times for reminders, and
 * two regular summaries. The page holds no state of its own, since each control reads and stores
 * its setting by the key it is given. What is shown here comes from two small helpers, a table of
 * emails and a builder for day options.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { SettingSelect, SettingSwitch } from './controls.tsx'

/**
 * Each first entry becomes part of a stored key: contractSigned is kept under
 * notif.contractSigned. Renaming one leaves the value stored under the old key unread, while label
 * and description can change freely.
 */
const letters = [
  ['contractCreated', 'Contract Created', 'Get notified when a new contract is created'],
  ['contractSigned', 'Contract Signed', 'Notification when a contract is fully executed'],
  ['approvalRequired', 'Approval Required', 'Alert when a contract needs your approval'],
  ['obligationDue', 'Obligation Due', 'Reminder for upcoming obligation deadlines'],
  ['contractExpiring', 'Contract Expiring', 'Warning when contracts are nearing expiration'],
  ['amendmentRequested', 'Amendment Requested', 'Notification for contract amendment requests'],
] as const

/**
 * Values are text because the select compares and stores text. The call days(1, 3) gives the value
 * 1 with the label "1 day" and the value 3 with "3 days".
 */
const days = (...counts: number[]) =>
  counts.map((count) => ({
    value: String(count),
    label: `${count} day${count === 1 ? '' : 's'}`,
  }))

export default function NotificationSettings() {
  return (
    <>
      <SettingList title="Email Notifications">
        {letters.map(([key, label, description]) => (
          <SettingSwitch
            key={key}
            settingKey={`notif.${key}`}
            label={label}
            description={description}
          />
        ))}
      </SettingList>
      <SettingList title="Reminder Timing">
        <SettingSelect
          settingKey="notif.expirationWarningDays"
          label="Expiration Warning"
          description="Days before expiration to send first warning"
          options={days(7, 14, 30, 60, 90)}
        />
        <SettingSelect
          settingKey="notif.obligationReminderDays"
          label="Obligation Reminder"
          description="Days before deadline to send obligation reminders"
          options={days(1, 3, 7, 14)}
        />
        <SettingSelect
          settingKey="notif.renewalReminderDays"
          label="Renewal Reminder"
          description="Days before auto-renewal to send notification"
          options={days(30, 60, 90)}
        />
      </SettingList>
      <SettingList title="Digest & Summary">
        <SettingSwitch
          settingKey="notif.dailyDigest"
          label="Daily Digest"
          description="Receive a daily summary of all contract activities"
        />
        <SettingSwitch
          settingKey="notif.weeklyReport"
          label="Weekly Report"
          description="Weekly analytics and status report via email"
        />
      </SettingList>
    </>
  )
}
