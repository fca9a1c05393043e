import type { Json, Row } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { countryOfSeat } from '#lib/ledger/countries.ts'
import { localeOfCountry } from '#lib/ledger/localeSettings.ts'
import { detectRegionDefaults } from '../settings/detectRegion.ts'
import { equitySettingsDefaults } from '../settings/equitySettings.ts'
import { type OnboardingAnswers, recommendModules } from '../settings/recommendModules.ts'
import { regionProfiles } from '../settings/regionProfiles.ts'
import { normalizeSettingsPatch } from '../settings/settingsChanges.ts'

export interface NewCompanyAnswers extends OnboardingAnswers {
  name: string
  jurisdiction: string
  /** Where it is known already; else that of the jurisdiction. */
  currency?: string
}

/** What is known of a company besides the answers: its figures, and the records it begins with. */
export interface FirstRecords {
  company: { [key: string]: Json | undefined }
  records: { [table: string]: Json }
}

/** The first settings of a company: what follows from its region, and the modules that it needs. */
function firstSettings(answers: NewCompanyAnswers) {
  const defaults = detectRegionDefaults(answers.jurisdiction)
  const { locale, taxModel } = regionProfiles[defaults.region]
  return normalizeSettingsPatch({
    ...defaults,
    currency: answers.currency ?? defaults.currency,
    locale,
    equity: { ...equitySettingsDefaults.equity, taxModel },
    features: recommendModules(answers).features,
  })
}

/** Whoever adds the first holder needs a class for their shares. */
const usualRecords: FirstRecords = {
  company: {},
  records: {
    share_classes: [
      { name: 'Common', class_type: 'common', authorized_shares: 10_000_000, votes_per_share: 1 },
    ],
  },
}

/** Without a workspace the company gets one of its own. The caller shows why it failed. */
export const createCompany = (
  answers: NewCompanyAnswers,
  workspaceId: string | undefined,
  { company, records } = usualRecords,
) => {
  const jurisdiction = answers.jurisdiction.trim()
  return write<Row<'sharewick_companies'>>({
    run: () =>
      callDatabase('sharewick_create_company', {
        p_company: {
          ...company,
          name: answers.name.trim(),
          jurisdiction: jurisdiction || null,
          // A new workspace writes figures and days as its first company's country does.
          ...(jurisdiction && { notation: localeOfCountry(countryOfSeat(jurisdiction)) }),
        },
        p_settings: firstSettings(answers) as Json,
        p_workspace_id: workspaceId,
        p_records: records,
      }),
    changes: ['workspaces', 'sharewick_companies', 'sharewick_settings'],
    success: 'Company created',
    failure: false,
  })
}
