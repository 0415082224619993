/** The drawings that children can colour, each with the name of its picture's file. */
const colordbarr = { fish: { i: 'fish' }, flower: { i: 'flower' } };
Object.assign(window, { colordbarr });
