// The rooms here that no other names.
import './saci/visit';
import './mule/visit';
