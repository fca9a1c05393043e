/** Papers that go to courts bear no sign of who made the program. */
export const paperLooks = { hide_powered_by: true, font_family: 'serif', logo_url: null }

/** The names in a text that its matter fills in. */
export const givenNames = ['matter', 'matter_number', 'client', 'opposing_party', 'attorney']
