// Modules of this folder that no other module imports.
import './saci/visit';
import './mule/visit';
