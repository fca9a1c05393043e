/**
 * Lists the fonts and social profiles that the brand kit offers. The editor falls back to Inter,
 * so that name has to stay among the fonts.
 */
export const brandFonts = [
  'Inter',
  'Arial',
  'Helvetica',
  'Georgia',
  'Times New Roman',
  'Verdana',
  'Trebuchet MS',
  'Courier New',
  'Roboto',
  'Open Sans',
  'Lato',
  'Montserrat',
  'Poppins',
  'Playfair Display',
  'Merriweather',
]

/**
 * Each key is the property under which the link is kept in social_links, so renaming one would
 * leave stored links unread.
 */
export const socialProfiles = [
  { key: 'twitter', label: 'Twitter / X' },
  { key: 'linkedin', label: 'LinkedIn' },
  { key: 'facebook', label: 'Facebook' },
  { key: 'instagram', label: 'Instagram' },
  { key: 'youtube', label: 'YouTube' },
  { key: 'tiktok', label: 'TikTok' },
]
