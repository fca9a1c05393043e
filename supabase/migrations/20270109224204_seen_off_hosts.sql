-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.hand_on_bookings(p_workspace_id uuid, p_user_id uuid) returns void language plpgsql security definer set search_path = '' as $$
declare
  v public.bookings;
  v_type public.meeting_types;
  v_next uuid;
  v_actor constant text := coalesce(current_setting('app.actor', true), '');
begin
  -- It comes from whoever leaves. An admin who takes them out may be the one who meets their guests, and hears of it like others.
  perform set_config('app.actor', coalesce(app.person_label(p_user_id), 'A former colleague'), true);
  for v in
    select * from public.bookings where workspace_id = p_workspace_id and host_ids @> array[p_user_id] and status in ('pending', 'confirmed') and ends_at > now()
    order by starts_at
  loop
    v_next := (
      select h from public.meeting_types t, unnest(app.hosts_of(t)) with ordinality u (h, n)
      where t.id = v.meeting_type_id and h <> p_user_id and h <> all (v.host_ids) and app.is_free_for(h, v)
      -- Nobody gets up at night for it while a colleague elsewhere is at work.
      order by app.works_at(h, v) desc, n limit 1);
    if v_next is null and cardinality(v.host_ids) = 1 then v_next := app.heir_of(p_workspace_id, p_user_id); end if;
    if v_next is null and cardinality(v.host_ids) = 1 then continue; end if;
    -- It leaves their calendar, too, or they would still come, and count as busy.
    perform public.schedule_work('daymark-letter', jsonb_build_object('event', 'cancelled', 'reader', 'host', 'email', u.email, 'by_guest', false, 'facts',
      public.booking_to_mail(v.id) || jsonb_build_object('status', 'cancelled', 'sequence', v.sequence + 1, 'again', null)))
    from auth.users u left join public.daymark_notification_preferences n on n.user_id = u.id
    where u.id = p_user_id and v.was_confirmed and coalesce(n.notify_as_host, true);
    update public.bookings set host_ids = ids, host_user_id = ids[1], sequence = sequence + 1,
      -- A link of the former host's own account opens to nobody else.
      meeting_url = case when ids[1] = host_user_id then meeting_url end
    from (select case when v_next is null then array_remove(v.host_ids, p_user_id) else array_replace(v.host_ids, p_user_id, v_next) end as ids) i
    where id = v.id returning bookings.* into v;
    perform app.plan_booking(v);
    -- What was only asked for still needs an answer, now from somebody else.
    perform app.tell_of_booking(v, case v.status when 'pending' then 'requested' else 'handed_on' end);
  end loop;
  for v_type in
    update public.meeting_types t set former_owners = former_owners || created_by, former_slugs = former_slugs || slug, created_by = n.next
    from (select app.heir_of(p_workspace_id, p_user_id) as next) n
    where t.workspace_id = p_workspace_id and t.created_by = p_user_id and n.next is not null returning t.*
  loop
    perform app.notify(v_type, 'handed_on', array[v_type.created_by], jsonb_build_object('notice', 'You take over an event type', 'message', v_type.title
      || case when exists (select from public.daymark_hours where user_id = v_type.created_by) then '' else '. Save your hours, or its guests find none.' end));
  end loop;
  perform set_config('app.actor', v_actor, true);
  delete from public.team_meeting_members h using public.meeting_types t where h.meeting_type_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
  delete from public.daymark_team_members h using public.daymark_teams t where h.team_id = t.id and t.workspace_id = p_workspace_id and h.user_id = p_user_id;
end $$;
set check_function_bodies = on;
-- End of the functions.
