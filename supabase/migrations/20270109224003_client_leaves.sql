-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.juriva_close_client_page() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  update public.juriva_client_links l set is_active = false
  where matter_id = old.matter_id and email = lower(trim(old.email)) and is_active and not exists (
    select from public.juriva_parties p where p.matter_id = old.matter_id and p.role = 'client' and lower(trim(p.email)) = l.email);
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

create trigger close_client_page after delete on public.juriva_parties for each row
  when (old.role = 'client' and old.email <> '') execute function app.juriva_close_client_page();
create trigger move_client_page after update of role, email on public.juriva_parties for each row
  when (old.role = 'client' and old.email <> '' and (old.role, old.email) is distinct from (new.role, new.email))
  execute function app.juriva_close_client_page();
