-- An approved playbook is the one that was read: a change of what it says takes the approval away.
create or replace function app.pactora_lapse_playbook() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.approved_at := null;
  new.approved_by := null;
  return new;
end $$;

create or replace function public.approve_playbook(p_id uuid, p_seen timestamptz) returns void
language plpgsql security definer set search_path = '' as $$
declare v public.pactora_playbooks;
begin
  select * into v from public.pactora_playbooks where id = p_id and workspace_id = any (app.my_workspaces('admin')) for update;
  if v.id is null then
    raise exception 'Only admins approve playbooks.' using errcode = '42501';
  elsif v.updated_at is distinct from p_seen then
    raise exception 'This playbook has changed since you opened it. Look at it once more.' using errcode = 'PT409', detail = 'changed';
  end if;
  update public.pactora_playbooks set approved_at = now(), approved_by = auth.uid() where id = p_id;
end $$;
select app.offer('public.approve_playbook(uuid,timestamp with time zone)', 'authenticated');
