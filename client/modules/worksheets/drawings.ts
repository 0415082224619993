/**
 * The drawings that children can colour, each with the name of its picture's file. Separately installed pages read this
 * table too, so its names stay.
 */
const colordbarr = { fish: { i: 'fish' }, flower: { i: 'flower' } };
Object.assign(window, { colordbarr });
