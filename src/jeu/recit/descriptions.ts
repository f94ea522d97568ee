// What the inventory says of the things with which a game may start at a later chapter: nobody picked them up, and
// the maps that tell of them aren't loaded. The words are those of the maps.

export const DESCRIPTIONS: ReadonlyMap<string, string> = new Map(
  Object.entries({
    "Kevin's Camcorder":
      'Le caméscope de Kevin. Il tournait encore.|Sur la bande, 23 h 48 : la roche, de tout près. Kevin rit. Derrière lui, des bois de cerf se lèvent entre les troncs, trop haut pour des cerfs. Une voix d’homme, douce : « Tu l’as vue le premier. Viens, on t’attendait. »',
    "Lionel's Truck Key":
      'Les clés du pick-up de Lionel Roy. La petite, en laiton, est celle du coffre à outils. Il attendra le jour.',
    'Federal Pass':
      'Laissez-passer de visiteur, zone de confinement. Valable le 20 octobre 1993 seulement. Quelqu’un a été optimiste.',
    'FBI File: Crane (1993)':
      'CRANE, Silas. Né en 1932. Arrive à pied à Elk Hollow en 1971. Fonde l’Église de l’Étoile du Matin. Aucune plainte en vingt-deux ans. Aucun départ non plus.|Derniers entrés : BRENNER, Eli, 1992. REYES, Daniel, 1989 — ce nom est rayé au stylo, plusieurs fois.',
    'Map of Elk Hollow':
      'Une carte routière. Vozi y a tracé la palissade d’Elk Hollow, une croix sur la brèche du sud-est, et au nord un carré : le manoir.',
    'Preliminary Autopsy Report':
      'Sujet 1, homme, 34 ans. Décédé à 23 h 40, à 0 h 15 et à 0 h 22. Des filaments relient tout ce qui a été séparé.|Il se relève deux ou trois fois, puis la réserve s’épuise. Sans jambes, il rampe ; sans bras, il ne saisit pas. S’il vous tient, secouez-vous : les fils cassent tant qu’ils sont jeunes. — E. Marsh',
    "Deacon's House Key":
      'La clé d’Amos Pike, rendue devant tout le monde. Elle ouvre sa maison, et le cimetière qui y mène.',
    'Star Seal':
      'Une étoile de fer à huit branches, un œil d’ivoire au milieu. Elle ouvre les grilles des Ashford, et leur porte. Elle est tiède.',
    'The Book of Wormwood':
      '« Et le nom de l’étoile est Absinthe. Elle a laissé son cœur chez nous en gage, et elle reviendra le prendre. Ce qui blesse l’un blesse l’autre, car ils ne sont qu’une bête. »|Dans la marge, au crayon, de la main de Pike : « Donc elle peut mourir. »',
    'FBI Radio':
      'Une radio fédérale, dans une chaussette de laine. Sur un bout de sparadrap : « Canal 4. N’importe quelle heure. D. »',
    'Cell Key': 'Une clé de fer, poisseuse de sève. Quatre cellules, une seule clé.',
    'Ammo Truck Key': 'La clé du camion de munitions. Elle ne l’a pas quitté.',
    'Cellar Key':
      'La clé de la cave du manoir, au bout d’un lacet de botte. Le nœud est celui que Vozi apprend aux enfants.',
    'C4 Charges':
      'Huit pains de C4. De quoi ouvrir un mur de racines, et de quoi finir le travail. On les pose, on recule de six mètres.',
    Detonator: 'Un interrupteur sous un capot rayé. Brody a écrit dessus, au feutre : « 1 sur 1 ».',
  }),
)
