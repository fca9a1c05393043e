import type { Json } from '#core/data/client.ts'
import { callDatabase } from '#core/data/functions.ts'
import { write } from '#core/data/write.ts'
import { regionProfiles } from '../frame/settings/regionProfiles.ts'
import { DEMO_COMPANIES, demoCompanyOn } from './demoCompanies.ts'

export const samples = DEMO_COMPANIES

/** Adds a sample company to the workspace, marked as a sample. It arrives complete or not at all. */
export const openSampleCompany = (demoKey: string, workspaceId: string) =>
  write({
    run: async () => {
      if (!workspaceId) throw new Error('No workspace selected')
      const demo = DEMO_COMPANIES.find(({ key }) => key === demoKey)
      if (!demo) throw new Error(`Unknown demo company "${demoKey}"`)
      const { company, records } = demoCompanyOn(demo)
      const { code, currency, locale, dateFormat } = regionProfiles[demo.settings.region]
      const id = await callDatabase('sharewick_add_company', {
        p_workspace_id: workspaceId,
        p_company: company,
        p_records: records as unknown as Json,
        p_settings: { region: code, currency, locale, dateFormat, demo: { key: demoKey } },
      })
      return { id, name: company.name }
    },
    changes: ['sharewick_companies'],
  })
