import type { InjectionKey, Ref } from 'vue'

// On wide screens the settings stand beside the page of one of them.

/** The page beside the list when none was chosen. */
export const splitDefaultPath = '/settings/privacy'

/** Pages behind the privacy page: its row stands for them too. */
export const privacyDetailPaths = ['/settings/blocked', '/settings/shelves', '/settings/shelves-preview']

/** Whether list and page stand side by side. Absent means no. */
export const settingsSplit: InjectionKey<Readonly<Ref<boolean>>> = Symbol('settingsSplit')

/** The row of the settings list to which a page belongs. */
export function splitDetailPath(path: string): string {
  const bare = path.length > 1 ? path.replace(/\/$/, '') : path
  return bare === '/settings' || privacyDetailPaths.includes(bare) ? splitDefaultPath : bare
}

/** Whether a page is one of those that stand beside the list; the preview of the bookcase takes all the room. */
export const isSplitSettingsPath = (path: string) =>
  path.startsWith('/settings/') && !path.startsWith('/settings/shelves-preview')
