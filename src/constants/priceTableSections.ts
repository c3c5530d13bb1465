export const PriceTableSection = {
  BOVINE: 'bovine',
  PORK: 'pork',
  POULTRY: 'poultry',
  PROCESSED: 'processed',
  OTHER: 'other',
} as const;

export type PriceTableSection = (typeof PriceTableSection)[keyof typeof PriceTableSection];

export interface SectionMeta {
  icon: string;
  title: string;
}

/** The sections of a price table, as their titles are written on the screen. */
export const SECTION_META: Readonly<Record<PriceTableSection, SectionMeta>> = {
  [PriceTableSection.BOVINE]: { icon: '🐄', title: 'BOVINOS' },
  [PriceTableSection.PORK]: { icon: '🐷', title: 'SUÍNOS' },
  [PriceTableSection.POULTRY]: { icon: '🐔', title: 'AVES' },
  [PriceTableSection.PROCESSED]: { icon: '🌭', title: 'EMBUTIDOS' },
  [PriceTableSection.OTHER]: { icon: '📦', title: 'OUTROS' },
};

/** A section that this version doesn't know counts as "other". */
export const getSectionMeta = (sectionType: string): SectionMeta =>
  new Map<string, SectionMeta>(Object.entries(SECTION_META)).get(sectionType) ?? SECTION_META.other;
