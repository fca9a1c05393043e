-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.tie_account() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_person uuid := new.employee_id;
begin
  if new.email is distinct from app.my_email() then return null; end if;
  if v_person is null and new.role <> 'guest' and not app.has_proven_address() then
    select id into v_person from public.crewden_employees
    where workspace_id = new.workspace_id and lower(trim(email)) = new.email and account_id is null
      and employment_status <> all ('{terminated,resigned}') limit 1;
  end if;
  if v_person is not null then perform app.tie_person(v_person, new.email, auth.uid()); end if;
  return null;
end $$;
set check_function_bodies = on;
-- End of the functions.

drop trigger tie_account on public.workspace_invitations;
create trigger tie_account after update of accepted_at on public.workspace_invitations for each row
  when (old.accepted_at is null and new.accepted_at is not null) execute function app.tie_account();
