// Who may use the design editor, and which of its blocks.

import { boolean, list, object, optional, text } from '../json';

export const AllowedBlocksResponseSchema = object(() => ({
  blockTypes: list(text()),
}));

export const BlockPermissionSchema = object(() => ({
  blockType: text({ max: 40 }),
  /** none means every niche */
  niches: optional(list(text())),
}));

export const BlockPermissionUpdateSchema = object(() => ({
  /** none means every niche */
  niches: optional(list(text())),
}));

export const BlockPermissionsResponseSchema = object(() => ({
  permissions: list(BlockPermissionSchema),
}));

export const EditorAccessCheckResponseSchema = object(() => ({
  canUseEditor: boolean(),
}));

export const EditorAccessResponseSchema = object(() => ({
  blacklistedUsers: optional(list(text())),
  enabledNiches: optional(list(text())),
}));

export const EditorAccessUpdateSchema = object(() => ({
  blacklistedUsers: optional(list(text())),
  enabledNiches: optional(list(text())),
}));
