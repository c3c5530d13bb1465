/*
 * Draws the line above a section's rows, with an icon and a title. The section's own label and
 * icon come first, and those of its type fill in for what is missing.
 */
import { StyleSheet, View } from 'react-native';

import { getSectionMeta } from '../../../constants/priceTableSections';
import { DesignedText } from '../DesignedText';

interface RNSectionHeaderProps {
  sectionType: string;
  /** Takes the place of the title that the type has. */
  sectionLabel?: string | undefined;
  /**
   * Blanks count as missing, here as for the label.
   */
  sectionIcon?: string | undefined;
  accent: string;
  fontSize: number;
  scale: number;
}

export function RNSectionHeader({
  sectionType,
  sectionLabel,
  sectionIcon,
  accent,
  fontSize,
  scale,
}: RNSectionHeaderProps) {
  const { icon, title } = getSectionMeta(sectionType);
  // Two design pixels below the rows' size, taken off before scaling: 20 at scale 0.5 gives 9.
  const size = (fontSize - 2) * scale;
  return (
    <View
      style={[styles.line, { gap: 6 * scale, paddingVertical: 4 * scale, paddingHorizontal: 20 * scale }]}
    >
      <DesignedText size={size}>{sectionIcon?.trim() || icon}</DesignedText>
      <DesignedText
        size={size}
        numberOfLines={1}
        style={[styles.title, { color: accent, letterSpacing: 0.5 * scale }]}
      >
        {sectionLabel?.trim().toUpperCase() || title}
      </DesignedText>
    </View>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', alignItems: 'center' },
  title: { flexShrink: 1, fontWeight: 'bold' },
});
