-- Everyone in a company needs its settings, but the list of who may see what holds the addresses of
-- all its investors. People who see only a part of the company find themselves alone in that list.
drop policy read on public.sharewick_settings;
create policy read on public.sharewick_settings for select to authenticated
  using (company_id = any ((select app.my_companies('records'))::uuid[]));

create function public.sharewick_read_settings(p_company_ids uuid[])
returns table (company_id uuid, settings jsonb)
language sql stable security definer set search_path = '' as $$
  select s.company_id, case
    when s.company_id = any (app.my_companies('records')) or not s.settings ? 'access' then s.settings
    else s.settings || jsonb_build_object('access', jsonb_build_object('people', jsonb_build_array(
      jsonb_build_object('email', app.my_email(), 'role', app.access_level(s.settings -> 'access', app.my_email())))))
  end
  from public.sharewick_settings s
  where s.company_id = any (p_company_ids) and s.company_id = any (app.my_member_companies())
$$;
select app.offer('public.sharewick_read_settings(uuid[])', 'authenticated');

-- Whoever was let into one company for a part of it must not find a later company of the workspace
-- open: there they start with their own rows alone, until an admin says otherwise.
create function app.carry_limits() returns trigger
language plpgsql security definer set search_path = '' as $$
declare v_people jsonb;
begin
  select jsonb_agg(distinct jsonb_build_object('email', lower(trim(person ->> 'email')), 'role', 'employee'))
  into v_people
  from public.sharewick_companies c
  join public.sharewick_settings s on s.company_id = c.id
  cross join jsonb_array_elements(
    case jsonb_typeof(s.settings #> '{access,people}') when 'array' then s.settings #> '{access,people}' else '[]' end
  ) person
  where c.workspace_id = new.workspace_id and c.id <> new.id
    and person ->> 'role' in ('auditor', 'investor', 'employee');
  if v_people is not null then
    insert into public.sharewick_settings (company_id, settings)
    values (new.id, jsonb_build_object('access', jsonb_build_object('people', v_people)));
  end if;
  return new;
end $$;
create trigger carry_limits after insert on public.sharewick_companies
  for each row execute function app.carry_limits();
