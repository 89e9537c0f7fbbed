import type { SkinId } from '@contract/bookcases'

/** Colours of generated covers for each skin, taken from its picture. */
export const coverPalettes: Readonly<Record<SkinId, readonly string[]>> = {
  basis: [
    '#F2CF9F', '#928862', '#D79079', '#F6D09F', '#957F4F', '#9D5C50', '#F1CA9B', '#998962', '#C66C62', '#8A794D',
    '#AC5B4D', '#E09E7E',
  ],
  roman: [
    '#EDC4AB', '#B75D5D', '#DA9C96', '#EFD2B9', '#BA8788', '#C26766', '#BE6B60', '#E5C4A7', '#CA8B84', '#9D6973',
    '#E8B299',
  ],
  dark: [
    '#6D2825', '#CD8B78', '#F1CCA2', '#732E2C', '#AC5C4A', '#AA5C5E', '#A86E6F', '#6D3133', '#D27B78', '#E7C19A',
    '#822F2B', '#DEAF89', '#83454D',
  ],
  romantasy: [
    '#EEC8AA', '#AE80A0', '#C0BC9D', '#C57869', '#E7BF97', '#A27192', '#AEA487', '#D79780', '#AA748F', '#9F9C83',
    '#C78070', '#9E6F90', '#B19D8B',
  ],
  fantasy: [
    '#664975', '#BFB1AE', '#EED2B7', '#634C65', '#9E9CA1', '#E9CEB4', '#9D989D', '#53596F', '#B69DA1', '#E4C8BC',
    '#99788C', '#5C4353', '#DDBDA2',
  ],
  ya: [
    '#E5C5A7', '#9B7B90', '#DBBCA7', '#9B5260', '#856488', '#D8B2A0', '#B38F94', '#C97C82', '#7C506D', '#C0737B',
    '#87536E', '#ECB68A',
  ],
  cozy: [
    '#927F58', '#E4B688', '#D3A67D', '#A37C57', '#CB9C7B', '#807258', '#D5AC86', '#95805E', '#BE8659', '#E2AD75',
    '#847455', '#DFB690', '#C69876', '#77674F',
  ],
  thriller: [
    '#DFB896', '#807978', '#A08686', '#8D5456', '#C9A494', '#DCB89B', '#997F81', '#906564', '#CAA895', '#8C7675',
    '#99797A', '#6E6164', '#CDA68F',
  ],
  horror: [
    '#742F30', '#BF7A7A', '#D2A494', '#662C32', '#84353B', '#D2A28D', '#AF7884', '#884354', '#C57279', '#7A434B',
    '#CEA08F', '#884344', '#90443F', '#DD9480',
  ],
  scifi: [
    '#C5A385', '#889486', '#8F9A9A', '#607073', '#7D8893', '#333848', '#869396', '#637A96', '#4E5E70', '#6A756F',
    '#CEAF93', '#636F75', '#4E5C5D', '#929C9A',
  ],
}
