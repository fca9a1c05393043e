export interface NamedCompany {
  id: string
  name: string
}

export const companyNameIn = (companies: readonly NamedCompany[], id: string) =>
  companies.find((company) => company.id === id)?.name ?? 'Company'

/** The same companies in another order are the same list. */
export const joinIds = (companyIds: string[]) => companyIds.toSorted().join()
