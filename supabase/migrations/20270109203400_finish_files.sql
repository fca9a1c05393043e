-- Since when a contact is known, by the file that brought them.
alter table public.dealwright_contacts add column known_since timestamptz;
