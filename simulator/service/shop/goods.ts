/*
 * Lists the goods with their first prices, from which the shop and the designed pages start.
 * Prices changed later are laid over copies, so this list keeps the original ones.
 */
import { MEDIA_ADDRESS } from '../media/playlists';

export interface Good {
  /**
   * The same as the name, and the key under which a changed price is kept. Two goods of one name
   * would share it.
   */
  id: string;
  section: string;
  name: string;
  /** For a kilo, in reais. */
  price: number;
  picture?: string;
  /** What an offer cost before. */
  before?: number;
}

/**
 * Leaves out `picture` and `before` altogether when they aren't given, instead of setting them to
 * undefined.
 */
const good = (section: string, name: string, price: number, file?: string, before?: number): Good => ({
  id: name,
  section,
  name,
  price,
  ...(file && { picture: MEDIA_ADDRESS + file }),
  ...(before && { before }),
});

/** What a small market sells, as its owner first wrote it down. */
export const GOODS: readonly Good[] = [
  good('bovine', 'Picanha', 79.9),
  good('bovine', 'Alcatra', 52.9),
  good('bovine', 'Contrafilé', 56.5),
  good('bovine', 'Maminha', 54.9),
  good('bovine', 'Costela', 29.9),
  good('pork', 'Lombo', 27.9),
  good('pork', 'Pernil', 19.9),
  good('pork', 'Costelinha', 32.9),
  good('poultry', 'Peito de frango', 22.9),
  good('poultry', 'Coxa e sobrecoxa', 13.9),
  good('poultry', 'Asa de frango', 17.9),
  good('other', 'Pão francês', 16.9, 'pao-frances.jpg'),
  good('other', 'Laranja', 4.99, 'laranja.jpg', 6.49),
  good('other', 'Maçã', 8.49, 'maca.jpg'),
  good('other', 'Banana', 5.79, 'banana.jpg'),
  good('other', 'Uva', 12.9, 'uva.jpg', 15.9),
];
