-- Whoever left while their address was still theirs keeps their papers. Who came after the last day may have it from them.
update public.crewden_employees e set account_id = known.user_id
from (
  select distinct on (p.workspace_id, u.id) p.id, u.id as user_id
  from public.crewden_employees p
  join auth.users u on lower(u.email) = lower(trim(p.email)) and u.email_confirmed_at > u.created_at + interval '1 second'
  join public.workspace_members m on m.workspace_id = p.workspace_id and m.user_id = u.id and m.created_at < p.termination_date + 1
  where p.account_id is null and p.employment_status = any ('{terminated,resigned}')
    and not exists (select from public.crewden_employees o where o.workspace_id = p.workspace_id and o.account_id = u.id)
  order by p.workspace_id, u.id, p.termination_date desc, p.id
) known where e.id = known.id;

delete from public.crewden_roles r using public.workspace_members m
where m.workspace_id = r.workspace_id and m.user_id = r.user_id and m.role = 'guest';

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.account_of(p_employee_id uuid) returns uuid language sql stable security definer set search_path = '' as $$
  select coalesce(e.account_id, (
    select u.id from auth.users u join public.workspace_members m on m.user_id = u.id and m.workspace_id = e.workspace_id
    where lower(u.email) = lower(trim(e.email)) and u.email_confirmed_at > u.created_at + interval '1 second'
      and e.employment_status <> all ('{terminated,resigned}')))
  from public.crewden_employees e where e.id = p_employee_id
$$;

create or replace function app.tie_leaver() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_account constant uuid := app.account_of(old.id);
begin
  if not exists (select from public.crewden_employees where workspace_id = new.workspace_id and account_id = v_account) then
    new.account_id := v_account;
  end if;
  return new;
end $$;

create or replace function app.end_hr_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.crewden_roles where workspace_id = new.workspace_id and user_id = new.user_id;
  return null;
end $$;

create or replace function app.my_people() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(id), '{}') from (
    select id from public.crewden_employees where account_id = auth.uid() and workspace_id = any ((select app.my_workplaces())::uuid[])
    union all
    select id from public.crewden_employees
    where lower(trim(email)) = (select app.my_email()) and account_id is null and employment_status <> all ('{terminated,resigned}')
      and workspace_id = any ((select app.my_workspaces())::uuid[]) and (select app.has_proven_address())
  ) mine
$$;
set check_function_bodies = on;
-- End of the functions.

create trigger tie_leaver before update of employment_status on public.crewden_employees for each row
  when (new.account_id is null and new.employment_status = any ('{terminated,resigned}') and old.employment_status <> all ('{terminated,resigned}'))
  execute function app.tie_leaver();
create trigger end_hr_role after update of role on public.workspace_members for each row
  when (new.role = 'guest' and old.role <> 'guest') execute function app.end_hr_role();
