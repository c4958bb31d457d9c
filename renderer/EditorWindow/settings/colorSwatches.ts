/** The colours at hand for a background; any other is behind the tile that ends their rows. */
export const backgroundSwatches = [
  '#FF0000',
  '#FFD700',
  '#00FF00',
  '#FFFFFF',
  '#0000FF',
  '#FF6B00',
  '#9B59B6',
  '#E91E63',
  '#00BCD4',
  '#FF5722',
  '#8BC34A',
  '#FFC107',
  '#2563EB',
  '#000000',
  '#607D8B',
];

/** At hand in every colour picker of annotations. */
export const annotationSwatches = [...backgroundSwatches, '#795548'];
