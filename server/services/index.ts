/** Every service that the server answers. */
import './login.ts';
