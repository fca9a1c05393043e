import { usualAssessmentSettings } from './assessments/assessmentSettings.ts'
import { candidateLetters } from './assessments/candidateLetters.ts'
import { contractSettings } from './contracts/contractSettings.ts'
import { usualSettings as dealwright } from './deals/dealSettings.ts'
import { equityDefaults } from './equity/equityDefaults.ts'
import { financeSettings } from './ledger/financeSettings.ts'
import { defaultNotificationSettings } from './ledger/notifications.ts'
import { practiceSettings } from './legal/practiceSettings.ts'
import { noticeDefaults } from './marketing/noticeEvents.ts'

/**
 * The settings of all apps for the database, by app and group, which reads them by `app.setting`. After a change
 * here, `npm run migration` brings them there.
 */
export const settingDefaults = {
  fiscora: {
    ...financeSettings,
    // Only a page has a reader whose own time zone could hold.
    locale: { ...financeSettings.locale, timezone: 'UTC' },
    notifications: defaultNotificationSettings(),
  },
  heraldo: noticeDefaults,
  sharewick: equityDefaults,
  dealwright,
  examora: usualAssessmentSettings,
  examora_letters: candidateLetters,
  pactora: contractSettings,
  juriva: practiceSettings,
}
