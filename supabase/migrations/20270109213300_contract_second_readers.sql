-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.pactora_note_writer() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.revision > old.revision and app.approval_state('pactora_approvals', old.id, old.revision) = 'approved' then
    new.writers := '{}';
  end if;
  if auth.uid() is not null and auth.uid() <> all (new.writers) and (tg_op = 'INSERT' or new.revision > old.revision) then
    new.writers := new.writers || auth.uid();
  end if;
  return new;
end $$;

create or replace function public.contract_renewals(p_workspace_id uuid, p_urgency text default null, p_from int default 0)
returns setof public.pactora_contracts language sql stable set search_path = '' as $$
  select c.* from public.pactora_contracts c cross join (select app.workspace_day(p_workspace_id) as today) t
  where workspace_id = p_workspace_id and archived_at is null and status <> all ('{cancelled,terminated}')
    and (p_urgency is null or case p_urgency when 'running' then status <> 'expired' and coalesce(expiration_date >= today, true)
        or auto_renew and status in ('active', 'renewed')
      else app.renewal_urgency(expiration_date, auto_renew, renewal_notice_date, today) = p_urgency end)
  order by expiration_date nulls last, id limit 200 offset p_from
$$;

select app.offer('public.contract_renewals(uuid,text,integer)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.
