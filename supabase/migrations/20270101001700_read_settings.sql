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
