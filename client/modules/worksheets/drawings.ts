/** The drawings that can be coloured. */
const colordbarr = { fish: { i: 'fish' }, flower: { i: 'flower' } };
Object.assign(window, { colordbarr });
