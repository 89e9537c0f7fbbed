import type { InjectionKey, Ref } from 'vue'

// On wide screens, the list of settings is shown beside one of its pages.

/** Page that is shown beside the list by default. */
export const splitDefaultPath = '/settings/privacy'

/** Subpages of the privacy page, for which its row is highlighted. */
export const privacyDetailPaths = ['/settings/blocked', '/settings/shelves', '/settings/shelves-preview']

/** Whether list and page are shown side by side. */
export const settingsSplit: InjectionKey<Readonly<Ref<boolean>>> = Symbol('settingsSplit')

/** Returns the row of the settings list to which a page belongs. */
export function splitDetailPath(path: string): string {
  const normalizedPath = path.length > 1 ? path.replace(/\/$/, '') : path
  const belongsToPrivacy = normalizedPath === '/settings' || privacyDetailPaths.includes(normalizedPath)
  return belongsToPrivacy ? splitDefaultPath : normalizedPath
}

/** Whether a page can be shown beside the list. The preview of the bookcase needs the whole width. */
export const isSplitSettingsPath = (path: string) =>
  path.startsWith('/settings/') && !path.startsWith('/settings/shelves-preview')
