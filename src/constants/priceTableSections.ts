/** The sections of a price table, as their titles are written on the screen. */
export const SECTION_META = {
  bovine: { icon: '🐄', title: 'BOVINOS' },
  pork: { icon: '🐷', title: 'SUÍNOS' },
  poultry: { icon: '🐔', title: 'AVES' },
  processed: { icon: '🌭', title: 'EMBUTIDOS' },
  other: { icon: '📦', title: 'OUTROS' },
} as const;

export interface SectionMeta {
  icon: string;
  title: string;
}

/** A section that this version doesn't know counts as "other". */
export const getSectionMeta = (sectionType: string): SectionMeta =>
  new Map<string, SectionMeta>(Object.entries(SECTION_META)).get(sectionType) ?? SECTION_META.other;
