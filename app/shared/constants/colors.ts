export const ColorId = {
  ROSE: 'color rose',
  PINK: 'color pink',
  FUCHSIA: 'color fuchsia',
  PURPLE: 'color purple',
  VIOLET: 'color violet',
  INDIGO: 'color indigo',
  BLUE: 'color blue',
  SKY: 'color sky',
  TURQUOISE: 'color turquoise',
  TEAL: 'color teal',
  EMERALD: 'color emerald',
  GREEN: 'color green',
  LIME: 'color lime',
  YELLOW: 'color yellow',
  AMBER: 'color amber',
} as const
export type ColorId = (typeof ColorId)[keyof typeof ColorId]

export interface ThemeColor {
  COLOR: string
  TRIPLET: string
}

function themeColor(color: string): ThemeColor {
  const channels = [1, 3, 5].map(start => parseInt(color.slice(start, start + 2), 16))
  return { COLOR: color, TRIPLET: channels.join(', ') }
}

function named(dark: string, light: string): { DARK: ThemeColor; LIGHT: ThemeColor } {
  return { DARK: themeColor(dark), LIGHT: themeColor(light) }
}

/** Each named colour as the dark and the light theme show it. */
export const colorTable: Record<ColorId, { DARK: ThemeColor; LIGHT: ThemeColor }> = {
  [ColorId.ROSE]: named('#FDA4AF', '#E11D48'),
  [ColorId.PINK]: named('#F9A8D4', '#DB2777'),
  [ColorId.FUCHSIA]: named('#F0ABFC', '#C026D3'),
  [ColorId.PURPLE]: named('#D8B4FE', '#9333EA'),
  [ColorId.VIOLET]: named('#C4B5FD', '#7C3AED'),
  [ColorId.INDIGO]: named('#A5B4FC', '#4F46E5'),
  [ColorId.BLUE]: named('#93C5FD', '#2563EB'),
  [ColorId.SKY]: named('#7DD3FC', '#0284C7'),
  [ColorId.TURQUOISE]: named('#64d7de', '#38AFB7'),
  [ColorId.TEAL]: named('#5EEAD4', '#0D9488'),
  [ColorId.EMERALD]: named('#6EE7B7', '#059669'),
  [ColorId.GREEN]: named('#86EFAC', '#16A34A'),
  [ColorId.LIME]: named('#BEF264', '#65A30D'),
  [ColorId.YELLOW]: named('#FDE047', '#CA8A04'),
  [ColorId.AMBER]: named('#FCD34D', '#D97706'),
}

/** The colours that vaults can choose from. They store the colour itself, not its id. */
export const VAULT_COLORS = Object.values(colorTable).map(color => color.DARK.COLOR)
export const DEFAULT_VAULT_COLOR = '#FDA4AF'
export const HASH_COLORS = ['#4F92FF', '#C786DD', '#D99737', '#49A47C', '#926837']
