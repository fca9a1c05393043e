import { toNumber, typedNumber } from '#lib/number.ts'
import type { FirstRecords } from '../../frame/onboarding/createCompany.ts'
import {
  foundersPrice,
  founderTotal,
  type SetupCompany,
  type SetupFounder,
  type SetupShareClass,
  sharesOf,
} from './companySetup.ts'
import { assertDateOnly } from './strictDates.ts'

/** What the set-up holds, as the records that the company begins with. */
export function firstRecordsOf(
  company: SetupCompany,
  shareClasses: readonly SetupShareClass[],
  founders: readonly SetupFounder[],
): FirstRecords {
  const classes = shareClasses.filter(({ name }) => name.trim())
  const ofHolders =
    classes.find(({ class_type: type }) => type === 'common') ??
    classes.find(({ class_type: type }) => type !== 'option_pool')
  return {
    company: {
      description: company.description.trim() || null,
      incorporation_date: assertDateOnly(company.incorporation_date, 'incorporation_date') || null,
      par_value: typedNumber(company.par_value),
      // Without a figure there are ten million, or as many as the holders have.
      authorized_shares: company.authorized_shares || Math.max(10_000_000, founderTotal(founders)),
    },
    records: {
      share_classes: classes.map((each, i) => {
        const isPool = each.class_type === 'option_pool'
        const isPreferred = each.class_type === 'preferred'
        const isUnknown = isPool || (isPreferred && each.price_per_share === foundersPrice)
        const price = isUnknown ? null : typedNumber(each.price_per_share)
        return {
          id: each.id,
          name: each.name.trim(),
          class_type: each.class_type,
          authorized_shares: Math.trunc(toNumber(each.authorized_shares)),
          price_per_share: price,
          // What a sale pays back first.
          original_issue_price: isPreferred ? price : null,
          votes_per_share: isPool ? 0 : Math.trunc(toNumber(each.votes_per_share)),
          liquidation_preference: typedNumber(each.liquidation_preference) ?? 1,
          seniority: i,
        }
      }),
      shareholders: founders
        .filter(({ name }) => name.trim())
        .map((each) => ({
          id: each.id,
          name: each.name.trim(),
          email: each.email.trim() || null,
          type: each.type,
          shares: sharesOf(each),
          share_class_id: sharesOf(each) > 0 ? (ofHolders?.id ?? null) : null,
        })),
    },
  }
}
