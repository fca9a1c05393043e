-- An announcement that the console writes to an organisation: the given one, or else the first.
create or replace function public.wardel_announce(p_announcement jsonb, p_publish boolean) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_organization constant uuid := coalesce((p_announcement ->> 'organization_id')::uuid,
    (select id from public.organizations order by created_at, id limit 1));
  v_title constant text := trim(p_announcement ->> 'title');
  v_id uuid;
begin
  perform app.require_super_admin();
  if v_organization is null then raise exception 'No organization found' using errcode = 'PT404'; end if;
  insert into public.organization_announcements (organization_id, title, content, priority, pinned, published_at, expires_at, created_by)
  values (v_organization, v_title, trim(p_announcement ->> 'content'), coalesce(p_announcement ->> 'priority', 'normal'),
    coalesce((p_announcement ->> 'pinned')::boolean, false), case when p_publish then now() end,
    (p_announcement ->> 'expires_at')::timestamptz, auth.uid())
  returning id into v_id;
  perform app.log_admin(case when p_publish then 'announcement_published' else 'announcement_drafted' end,
    'announcement', null, jsonb_build_object('title', v_title));
  return v_id;
end $$;
select app.offer('public.wardel_announce(jsonb,boolean)', 'authenticated');

create or replace function public.announcement_read_counts(p_ids uuid[]) returns table (announcement_id uuid, reads bigint)
language sql stable security definer set search_path = '' as $$
  select r.announcement_id, count(*) from public.announcement_reads r
  join public.organization_announcements a on a.id = r.announcement_id
  where r.announcement_id = any (p_ids)
    and (public.is_super_admin() or a.organization_id = any (app.my_organizations('org_admin')))
  group by 1
$$;
select app.offer('public.announcement_read_counts(uuid[])', 'authenticated');
