-- Lets a statement undo itself after a look at its own result, with the reason as the error.
create schema if not exists rest;
grant usage on schema rest to anon, authenticated, service_role;
create or replace function rest.refuse(p_code text, p_detail text) returns text language plpgsql as $$
begin
  raise exception using errcode = p_code, message = 'refused', detail = p_detail;
end $$;
