/** The price table as the screen keeps it, made from the server's answer. */
import * as v from 'valibot';

import { PriceTableResponseSchema } from '../../contracts/playerSchemas';
import { asRecord, asText, isRecord, type JsonObject } from '../../lib/records';
import { schemaIssuesText } from '../../lib/schemaIssues';
import { withoutAbsent } from '../../lib/withoutAbsent';
import { getLogger } from '../logging/getLogger';

interface PriceTableSection {
  /** "bovine", "pork", "poultry", "processed", "other", or one that this version doesn't know. */
  sectionType: string;
  /** As the server sent them. */
  items: readonly unknown[];
}

export interface PriceTableRecord {
  id: string;
  tvId: string;
  name?: string;
  sections: readonly PriceTableSection[];
  /** ISO 8601. */
  createdAt?: string;
  /** ISO 8601. */
  updatedAt?: string;
}

const log = getLogger('http');

/** Throws for an answer that names no table or no screen; any other breach of the contract is only reported. */
export function toPriceTableRecord(body: unknown): PriceTableRecord {
  const checked = v.safeParse(PriceTableResponseSchema, body);
  if (!checked.success) {
    log.warn('Price table response contract validation issues', { issues: schemaIssuesText(checked.issues) });
  }

  const answer = asRecord(body);
  const id = asText(answer['priceTableId']);
  const tvId = asText(answer['tvId']);
  if (!id || !tvId) {
    // As the context itself, since only its own fields are masked.
    log.error('Invalid price table response', isRecord(body) ? body : { body });
    throw new Error('Invalid price table response');
  }

  const sections = toSections(answer['sections']);
  log.info('Price table fetched successfully', {
    sections: sections.length,
    items: sections.reduce((count, { items }) => count + items.length, 0),
  });
  log.debug('Price table sections', { sections });
  return {
    id,
    tvId,
    sections,
    ...withoutAbsent({
      name: asText(answer['name']),
      createdAt: asText(answer['createdAt']),
      updatedAt: asText(answer['updatedAt']),
    }),
  };
}

/** The server sends a list, or an object with a field for each section. */
function toSections(sections: unknown): PriceTableSection[] {
  if (Array.isArray(sections)) return sections.filter(isRecord).map(toSection);
  return Object.entries(asRecord(sections)).map(([sectionType, items]) => ({
    sectionType,
    items: Array.isArray(items) ? items : [],
  }));
}

function toSection(section: JsonObject): PriceTableSection {
  const { items } = section;
  return {
    ...section,
    sectionType: asText(section['sectionType']) ?? asText(section['section_type']) ?? 'other',
    items: Array.isArray(items) ? items : [],
  };
}
