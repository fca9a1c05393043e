/**
 * Supplies the choices for reporting and the labels by which moderators read the values.
 */
export const reportCategories = [
  { value: 'spam', label: 'Spam' },
  { value: 'misleading', label: 'Wrong or misleading' },
  { value: 'copyright', label: 'Somebody else’s text' },
  { value: 'harmful', label: 'Harmful' },
  { value: 'other', label: 'Something else' },
]
