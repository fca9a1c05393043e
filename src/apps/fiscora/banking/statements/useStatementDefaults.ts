import { useMemo } from 'react'
import { readSimpleRules } from '#lib/banking/simpleRules.ts'
import { statementFields } from '#lib/banking/statementFields.ts'
import { readBoolean, readNumber, readObject, readText } from '#lib/read.ts'
import type { TableField } from '#lib/tables/fields.ts'
import { useActiveCompany } from '../../frame/useCompanies.ts'

/** The company's own names for the columns, before those that banks commonly use, and how lines are matched. */
export function useStatementDefaults() {
  const company = useActiveCompany()
  const settings = readObject(company?.settings).banking
  return useMemo(() => {
    const own = readObject(settings)
    const names: Record<string, string> = {
      date: readText(own.csv_date_column, ''),
      amount: readText(own.csv_amount_column, ''),
      description: readText(own.csv_description_column, ''),
    }
    const fields: TableField[] = statementFields.map((field) => {
      const name = names[field.key]
      return name && name !== field.label
        ? { ...field, headers: [name, ...field.headers] }
        : { ...field }
    })
    return {
      fields,
      invert: readBoolean(own.csv_invert_amount, false),
      simpleRules: readSimpleRules(own.rules),
      matching: readBoolean(own.auto_match_enabled, true)
        ? {
            threshold: readNumber(own.match_confidence_threshold, 80) / 100,
            mostDays: readNumber(own.reconciliation_tolerance_days, 2),
          }
        : undefined,
    }
  }, [settings])
}
