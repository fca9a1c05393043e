/*
 * Runs the three duplicate searches over one set of contacts and deals and returns their groups by
 * kind.
 */
import {
  type CompanyVariant,
  type ComparedContact,
  type ComparedDeal,
  type DuplicateGroup,
  findDuplicateCompanies,
  findDuplicateContacts,
  findDuplicateDeals,
} from '#lib/deals/duplicates.ts'

export interface Compared {
  contacts: ComparedContact[]
  deals: ComparedDeal[]
}

export interface Duplicates {
  contacts: DuplicateGroup<ComparedContact>[]
  /**
   * Groups of spellings, not of records, gathered from both deals and contacts.
   */
  companies: DuplicateGroup<CompanyVariant>[]
  deals: DuplicateGroup<ComparedDeal>[]
}

export const findDuplicates = ({ contacts, deals }: Compared): Duplicates => ({
  contacts: findDuplicateContacts(contacts),
  companies: findDuplicateCompanies(deals, contacts),
  deals: findDuplicateDeals(deals),
})
